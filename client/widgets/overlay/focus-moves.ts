import { nextTick } from 'vue'

/**
 * Elements that must not get the focus back: disabled ones, and tabs that aren't selected, as focusing them would
 * select them.
 */
const OFF = ':disabled, [aria-disabled="true"], [role="tab"][aria-selected="false"]'

/** For each overlay, the element that had the focus before it opened. */
const openers = new WeakMap<Element, Element>()

/**
 * Call it while an overlay opens. Returns a function that gives the focus back after the overlay has closed. If the
 * element that had it is gone, the focus goes to the closest substitute: for an element in a closed overlay, the one
 * that opened that overlay; for a deleted row, the next row, otherwise its section, otherwise what came before it on
 * the page. If the element is disabled, a neighbour gets the focus.
 */
export function rememberFocus() {
  const opener = document.activeElement
  const row = opener?.closest('li, tr')
  const look = row ? lookOf(opener) : undefined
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
  const dialog = opener?.closest('[role="dialog"]') // gets the focus by itself when the focused element is removed

  return (overlay: Element | null | undefined) => {
    if (overlay && opener) openers.set(overlay, opener)
    const { activeElement, body } = document
    const isLost = activeElement === body || activeElement === dialog || activeElement?.matches(OFF)
    if (!isLost && !overlay?.contains(activeElement)) return // the player has moved on

    let target: Element | null | undefined = opener
    while (target && !target.isConnected) {
      const gone: Element | null = target.closest('[role="dialog"]')
      target = gone && openers.get(gone)
    }
    const nextRow = neighbours.find((each) => each?.isConnected)
    target ??= likeIn(nextRow, look)
    if (section?.isConnected) target ??= enabledNear(section)
    target ??= before.findLast((each) => each.isConnected && !each.matches(OFF))
    if (target?.matches(OFF)) target = enabledNear(target.parentElement, target)
    if (activeElement instanceof HTMLElement) activeElement.blur()
    if (target instanceof HTMLElement) target.focus({ preventScroll: true })
  }
}

/**
 * Makes a change that may disable or remove the button that started it, and then moves the focus to a neighbour, so
 * that keyboard users can go on from there.
 */
export async function keepFocus<Result>(change: () => Promise<Result>): Promise<Result> {
  const giveFocusBack = rememberFocus()
  try {
    return await change()
  } finally {
    await nextTick()
    giveFocusBack(null)
  }
}

/** What controls of the same kind have in common: their text, or the icon of those without one. */
const lookOf = (control: Element | null) => control?.textContent.trim() || control?.innerHTML

/** The control in another row that looks the same, otherwise the first one there. */
function likeIn(row: Element | null | undefined, look: string | undefined) {
  const all = Array.from(row?.querySelectorAll(`a, button:not(${OFF})`) ?? [])
  return all.find((each) => lookOf(each) === look) ?? all[0]
}

/**
 * The first field, if this is a form that was reset after sending. Otherwise, the enabled control right before this
 * one.
 */
function enabledNear(place: Element | null, control?: Element): Element | null {
  if (!place) return null
  const all = Array.from(place.querySelectorAll(`a, :is(button, input):not(${OFF})`))
  const isBefore = (each: Element) =>
    control && each.compareDocumentPosition(control) & Node.DOCUMENT_POSITION_FOLLOWING
  const before = all.some((each) => each.matches('input')) ? undefined : all.findLast(isBefore)
  return before ?? all[0] ?? enabledNear(place.parentElement, control)
}

/**
 * Focuses the field or button with `autofocus`; the overlay itself if that can't be used now, rather than a control that
 * does something else. Returns false if there is none.
 */
export function focusWanted(overlay: HTMLElement | null | undefined) {
  const wanted = overlay?.querySelector<HTMLElement>('[autofocus]')
  const target = wanted?.matches(OFF) ? overlay : wanted
  target?.focus({ preventScroll: true })
  if (target instanceof HTMLInputElement) target.select() // in a text area, the caret stays where it is
  return !!target
}
