import { ref, toValue, watch, type MaybeRefOrGetter } from 'vue'

/**
 * A dialog opened by pointer focuses its close button, but shows no ring there: the ring is for people who navigate by
 * keyboard. Call `onEntered` when the enter animation is over.
 */
export function useQuietCloseFocus(
  visible: MaybeRefOrGetter<boolean>,
  closeButton: () => HTMLElement | null | undefined,
) {
  const openedByKeyboard = ref(false)

  watch(
    () => toValue(visible),
    (isVisible) => {
      const focused = document.activeElement
      if (isVisible) openedByKeyboard.value = focused !== document.body && !!focused?.matches(':focus-visible')
    },
    { immediate: true, flush: 'sync' },
  )

  function onEntered() {
    const button = closeButton()
    if (openedByKeyboard.value || !button || document.activeElement !== button) return
    button.blur()
    button.dataset['quietFocus'] = ''
    button.addEventListener('blur', () => delete button.dataset['quietFocus'], { once: true })
    button.focus()
  }

  return { onEntered }
}
