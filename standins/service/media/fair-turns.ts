/**
 * Shares heavy work fairly between players. Each player has a queue of which one job runs at a time, and the queues
 * take turns. So somebody with many jobs doesn't keep others waiting.
 */
export interface FairTurns {
  /** The work must not wait for another turn of the same kind, or both could wait forever. */
  take<Answer>(playerId: string, work: () => Promise<Answer>): Promise<Answer>
}

/** Each job keeps one processor core busy. */
const JOBS_AT_ONCE = 2

/** The turns of ffmpeg. Quick work has its own, so that nobody's picture waits for the films of others. */
export type MediaTurns = ReturnType<typeof createMediaTurns>
export const createMediaTurns = () => ({
  pictures: createFairTurns(JOBS_AT_ONCE),
  /** For reading stored pictures as a whole. That work may wait for a turn of `pictures`. */
  readings: createFairTurns(JOBS_AT_ONCE),
  films: createFairTurns(JOBS_AT_ONCE),
  /** For filmstrips, and for parts of films that are as short and small as most clips. */
  cuts: createFairTurns(JOBS_AT_ONCE),
  /** For work that may take many minutes. */
  long: createFairTurns(JOBS_AT_ONCE),
})

export function createFairTurns(atOnce: number): FairTurns {
  const lines = new Map<string, (() => Promise<unknown>)[]>()
  const served = new Set<string>()

  function serve() {
    for (const [playerId, line] of lines) {
      if (served.size >= atOnce) return
      const work = served.has(playerId) ? undefined : line.shift()
      if (!work) continue
      served.add(playerId)
      void work().finally(() => {
        served.delete(playerId)
        // Moves this queue behind all others, also behind those that have begun meanwhile.
        lines.delete(playerId)
        if (line.length > 0) lines.set(playerId, line)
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
