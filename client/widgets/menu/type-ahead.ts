const PAUSE_MS = 600

const labelOf = (item: HTMLElement) => (item.textContent ?? '').trim().toLocaleLowerCase()

/** Finds an item by the first letters of its label, if they are typed quickly. */
export function createTypeAhead() {
  let typed = ''
  let lastAt = 0

  return (event: KeyboardEvent, items: readonly HTMLElement[]): HTMLElement | undefined => {
    const isWithinWord = event.timeStamp - lastAt < PAUSE_MS && typed !== ''
    const isLetter = event.key.length === 1 && !event.ctrlKey && !event.metaKey && !event.altKey
    if (!isLetter || (event.key === ' ' && !isWithinWord)) return undefined

    const letter = event.key.toLocaleLowerCase()
    // Typing the same letter again moves on to the next item that begins with it.
    typed = isWithinWord && typed !== letter ? typed + letter : letter
    lastAt = event.timeStamp
    const at = items.findIndex((item) => item === event.target)
    const start = typed.length === 1 ? at + 1 : Math.max(at, 0)
    return [...items.slice(start), ...items.slice(0, start)].find((item) => labelOf(item).startsWith(typed))
  }
}
