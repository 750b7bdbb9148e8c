/** Lets Space open a card that is one large link, as with a button, instead of scrolling the page. */
export function openWithSpace(event: KeyboardEvent) {
  event.preventDefault()
  if (event.currentTarget instanceof HTMLElement) event.currentTarget.click()
}
