/** The element that must scroll to make this one visible; null for the page itself. */
export function scrollerOf(element: Element | null | undefined): Element | null {
  for (let each = element?.parentElement; each && each !== document.body; each = each.parentElement) {
    if (/auto|scroll/.test(getComputedStyle(each).overflowY)) return each
  }
  return null
}
