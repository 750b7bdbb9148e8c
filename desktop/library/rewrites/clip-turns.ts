/** What is known of a clip changes in turns; an edit's new file takes the clip's place in one of them. */
export interface ClipTurns {
  /** Runs a short change once the earlier ones of the same clip have ended. It must not wait for another turn. */
  take<T>(clipPath: string, change: () => Promise<T>): Promise<T>
}

export function createClipTurns(): ClipTurns {
  const last = new Map<string, Promise<unknown>>()

  return {
    take(clipPath, change) {
      const turn = (last.get(clipPath) ?? Promise.resolve()).then(change)
      const ended: Promise<unknown> = turn
        .catch(() => {}) // whoever has the turn hears of it
        .then(() => last.get(clipPath) === ended && last.delete(clipPath))
      last.set(clipPath, ended)
      return turn
    },
  }
}
