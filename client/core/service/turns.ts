/**
 * Calls that each answer the whole of one record take turns: side by side, an older answer could undo a newer change on
 * screen.
 */
export function createTurns() {
  let last: Promise<unknown> = Promise.resolve()
  return <Answer>(call: () => Promise<Answer>): Promise<Answer> => {
    const turn = last.then(call)
    last = turn.catch(() => {}) // whoever asked hears of it
    return turn
  }
}
