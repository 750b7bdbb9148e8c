/** What had the focus before each overlay opened. */
const openers = new WeakMap<Element, Element>()

/**
 * Call it while an overlay opens; the answer gives the focus back once the overlay holds it no longer. Where that was
 * opened from another one that has gone since, the focus goes to what opened the other; where its row of a list has
 * gone, to the next row.
 */
export function rememberFocus() {
  const opener = document.activeElement
  const row = opener?.closest('li')
  const neighbours = [row?.nextElementSibling, row?.previousElementSibling]

  return (overlay: Element | null | undefined) => {
    if (overlay && opener) openers.set(overlay, opener)
    const { activeElement, body } = document
    if (activeElement !== body && !overlay?.contains(activeElement)) return // it has gone elsewhere

    let target: Element | null | undefined = opener
    while (target && !target.isConnected) {
      const gone: Element | null = target.closest('[role="dialog"]')
      target = gone && openers.get(gone)
    }
    target ??= neighbours.find((each) => each?.isConnected)?.querySelector('a, button:enabled')
    if (activeElement instanceof HTMLElement) activeElement.blur()
    if (target instanceof HTMLElement) target.focus({ preventScroll: true })
  }
}

/** Gives the focus to the field that asks for it; false if none does. */
export function focusWanted(overlay: Element | null | undefined) {
  const field = overlay?.querySelector<HTMLInputElement | HTMLTextAreaElement>('input[autofocus], textarea[autofocus]')
  field?.focus({ preventScroll: true })
  if (field?.matches('input')) field.select() // in a longer text the caret stays where it is
  return !!field
}
