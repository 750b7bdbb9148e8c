/** Lets a card that is one large link open with Space as well, like a button. The page does not scroll. */
export function openWithSpace(event: KeyboardEvent) {
  event.preventDefault()
  if (event.currentTarget instanceof HTMLElement) event.currentTarget.click()
}
