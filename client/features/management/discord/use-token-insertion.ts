import { nextTick, ref, type Ref } from 'vue'

/** Inserts placeholders into a text, at the caret or instead of the selection. */
export function useTokenInsertion(text: Ref<string>, element: () => HTMLTextAreaElement | null, max: number) {
  const selectedLength = ref(0)

  /** Call it whenever the selection may have changed. */
  function track() {
    const area = element()
    selectedLength.value = area ? area.selectionEnd - area.selectionStart : 0
  }

  return {
    track,
    fits: (length: number) => text.value.length - selectedLength.value + length <= max,
    async insert(token: string) {
      const area = element()
      const start = area?.selectionStart ?? text.value.length
      const next = text.value.slice(0, start) + token + text.value.slice(area?.selectionEnd ?? start)
      if (next.length > max) return
      text.value = next
      await nextTick()
      area?.focus()
      area?.setSelectionRange(start + token.length, start + token.length)
      track()
    },
  }
}
