/** Focuses the button to which an arrow key leads, in a grid of buttons with rows of equal length, and returns it. */
export function buttonByArrow(event: KeyboardEvent): HTMLButtonElement | undefined {
  if (!(event.currentTarget instanceof HTMLElement)) return undefined
  const buttons = Array.from(event.currentTarget.querySelectorAll('button'))
  const place = buttons.findIndex((button) => button === event.target)
  const rowLength = buttons.filter((button) => button.offsetTop === buttons[0]?.offsetTop).length
  const places: Record<string, number> = {
    ArrowLeft: place - 1,
    ArrowRight: place + 1,
    ArrowUp: place - rowLength,
    ArrowDown: place + rowLength,
    Home: 0,
    End: buttons.length - 1,
  }
  const next = places[event.key]
  if (next === undefined) return undefined
  event.preventDefault()
  event.stopPropagation()
  buttons[next]?.focus()
  return buttons[next]
}
