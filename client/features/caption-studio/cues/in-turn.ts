const lastTurns = new Map<string, Promise<unknown>>()

/**
 * Does work on a clip's captions after all that was asked before. It belongs to the clip and not to a page: what waits is
 * still done when the page has gone, and who opens the clip again reads it afterwards.
 */
export function inTurn<Result>(clipId: string, work: () => Promise<Result> | Result): Promise<Result> {
  const turn = (lastTurns.get(clipId) ?? Promise.resolve()).then(work)
  const end = turn
    .catch(() => {})
    .finally(() => {
      if (lastTurns.get(clipId) === end) lastTurns.delete(clipId)
    })
  lastTurns.set(clipId, end)
  return turn
}
