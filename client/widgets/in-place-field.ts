import { nextTick, ref } from 'vue'
import { isInputMethodKey } from '../core/screen/text-entry.ts'

/** A text field that replaces a button while the player types. Enter and leaving the field keep the text. */
export function useInPlaceField(options: {
  field: () => HTMLInputElement | null | undefined
  button: () => HTMLElement | null | undefined
  keep: (typed: string) => void
}) {
  const text = ref('')
  const isOpen = ref(false)
  let isTyping = false
  /** After a click, the focus doesn't return to the button, so that the screen's shortcuts work again. */
  let wasOpenedByKey = false

  async function open(current: string) {
    wasOpenedByKey = document.activeElement?.matches('button:focus-visible') ?? false
    text.value = current
    isOpen.value = isTyping = true
    await nextTick()
    options.field()?.focus({ preventScroll: true })
    options.field()?.select()
  }

  function keep() {
    if (!isTyping) return
    isTyping = false
    options.keep(text.value.trim())
  }

  function close() {
    isOpen.value = isTyping = false
  }

  function commit() {
    keep()
    close()
  }

  /**
   * Removes the field only after the focus has reached the next control. Otherwise, a dialog around it would take the
   * focus.
   */
  function leave() {
    keep()
    setTimeout(() => (isOpen.value = isTyping))
  }

  async function press(event: KeyboardEvent) {
    if (isInputMethodKey(event) || (event.key !== 'Enter' && event.key !== 'Escape')) return
    event.preventDefault()
    if (event.key === 'Enter') commit()
    else close()
    await nextTick()
    if (wasOpenedByKey) options.button()?.focus({ preventScroll: true })
  }

  return {
    text,
    isOpen,
    open,
    close,
    commit,
    listeners: { blur: leave, keydown: press },
  }
}
