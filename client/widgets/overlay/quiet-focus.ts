import { toValue, watch, type MaybeRefOrGetter } from 'vue'

let isKeyPressedLast = false
document.addEventListener('keydown', () => (isKeyPressedLast = true), { capture: true })
document.addEventListener('pointerdown', () => (isKeyPressedLast = false), { capture: true })

/**
 * Call it while an overlay opens. Returns a function that focuses a control there. The control shows its ring only if
 * the player navigates by keyboard, and not after a click, a tap or a link.
 */
export function quietFocus() {
  const opener = document.activeElement
  // What the player pressed may be gone already, if the page behind has changed, too.
  const isByKeyboard = opener === document.body ? isKeyPressedLast : !!opener?.matches(':focus-visible')

  return (control: HTMLElement | null | undefined) => {
    if (!isByKeyboard && control) {
      control.blur()
      control.dataset['quietFocus'] = ''
      control.addEventListener('blur', () => delete control.dataset['quietFocus'], { once: true })
    }
    control?.focus()
  }
}

/** Keeps a dialog's close button quiet, which gets the focus by itself. Call `onEntered` after the enter animation. */
export function useQuietCloseFocus(
  visible: MaybeRefOrGetter<boolean>,
  closeButton: () => HTMLElement | null | undefined,
) {
  let focus: ReturnType<typeof quietFocus> | undefined
  watch(
    () => toValue(visible),
    (isVisible) => isVisible && (focus = quietFocus()),
    { immediate: true, flush: 'sync' },
  )

  function onEntered() {
    const button = closeButton()
    if (button && document.activeElement === button) focus?.(button)
  }

  return { onEntered }
}
