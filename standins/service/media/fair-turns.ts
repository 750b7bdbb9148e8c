/**
 * Heavy work for many players. Each has a line of their own, of which one work runs at a time, and the lines take
 * turns: whoever asks for much waits for themselves alone.
 */
export interface FairTurns {
  /** The work must not wait for another turn. */
  take<Answer>(playerId: string, work: () => Promise<Answer>): Promise<Answer>
}

export function createFairTurns(atOnce: number): FairTurns {
  const lines = new Map<string, (() => Promise<unknown>)[]>()
  const served = new Set<string>()

  function serve() {
    for (const [playerId, line] of lines) {
      if (served.size >= atOnce) return
      const work = served.has(playerId) ? undefined : line.shift()
      if (!work) continue
      served.add(playerId)
      // Behind all others that wait.
      lines.delete(playerId)
      lines.set(playerId, line)
      void work().finally(() => {
        served.delete(playerId)
        if (line.length === 0) lines.delete(playerId)
        serve()
      })
    }
  }

  return {
    take: (playerId, work) =>
      new Promise((resolve, reject) => {
        const line = lines.get(playerId) ?? []
        lines.set(playerId, line)
        line.push(() => work().then(resolve, reject))
        serve()
      }),
  }
}
