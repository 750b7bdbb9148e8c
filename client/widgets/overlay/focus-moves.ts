import { nextTick } from 'vue'

/** What can't take the focus back; a tab that isn't chosen would open with it. */
const OFF = ':disabled, [aria-disabled="true"], [role="tab"][aria-selected="false"]'

/** What had the focus before each overlay opened. */
const openers = new WeakMap<Element, Element>()

/**
 * Call it while an overlay opens; the answer gives the focus back once the overlay holds it no longer. Where that was
 * opened from another one that has gone since, the focus goes to what opened the other; where its row of a list has
 * gone, to the next row, else into its section, else to what stood before it on the page; where it is off by now, to
 * what is on beside it.
 */
export function rememberFocus() {
  const opener = document.activeElement
  const row = opener?.closest('li, tr')
  const neighbours = [row?.nextElementSibling, row?.previousElementSibling]
  const section = opener?.closest('section')
  const controls = Array.from(opener?.closest('main')?.querySelectorAll('a, button') ?? [])
  const before = controls.slice(
    0,
    Math.max(
      0,
      controls.findIndex((each) => each === opener),
    ),
  )
  const dialog = opener?.closest('[role="dialog"]') // takes the focus itself when what had it goes

  return (overlay: Element | null | undefined) => {
    if (overlay && opener) openers.set(overlay, opener)
    const { activeElement, body } = document
    const isLost = activeElement === body || activeElement === dialog || activeElement?.matches(OFF)
    if (!isLost && !overlay?.contains(activeElement)) return // it has gone elsewhere

    let target: Element | null | undefined = opener
    while (target && !target.isConnected) {
      const gone: Element | null = target.closest('[role="dialog"]')
      target = gone && openers.get(gone)
    }
    const nextRow = neighbours.find((each) => each?.isConnected)
    target ??= likeIn(nextRow, opener)
    if (section?.isConnected) target ??= enabledNear(section)
    target ??= before.findLast((each) => each.isConnected && !each.matches(OFF))
    if (target?.matches(OFF)) target = enabledNear(target.parentElement, target)
    if (activeElement instanceof HTMLElement) activeElement.blur()
    if (target instanceof HTMLElement) target.focus({ preventScroll: true })
  }
}

/** Makes a change that may switch its own button off, or take it away: whoever pressed it by key goes on from there. */
export async function keepFocus<Result>(change: () => Promise<Result>): Promise<Result> {
  const giveFocusBack = rememberFocus()
  try {
    return await change()
  } finally {
    await nextTick()
    giveFocusBack(null)
  }
}

/** The control that does the same in another row, else the first one there. */
function likeIn(row: Element | null | undefined, control: Element | null) {
  const all = Array.from(row?.querySelectorAll(`a, button:not(${OFF})`) ?? [])
  return all.find(({ textContent }) => textContent === control?.textContent) ?? all[0]
}

/** Of a form that starts anew after it was sent, the first field; else what stands right before the control. */
function enabledNear(place: Element | null, control?: Element): Element | null {
  if (!place) return null
  const all = Array.from(place.querySelectorAll(`a, :is(button, input):not(${OFF})`))
  const isBefore = (each: Element) =>
    control && each.compareDocumentPosition(control) & Node.DOCUMENT_POSITION_FOLLOWING
  const before = all.some((each) => each.matches('input')) ? undefined : all.findLast(isBefore)
  return before ?? all[0] ?? enabledNear(place.parentElement, control)
}

/** Gives the focus to the field that asks for it; false if none does. */
export function focusWanted(overlay: Element | null | undefined) {
  const field = overlay?.querySelector<HTMLInputElement | HTMLTextAreaElement>('input[autofocus], textarea[autofocus]')
  field?.focus({ preventScroll: true })
  if (field?.matches('input')) field.select() // in a longer text the caret stays where it is
  return !!field
}
