/*
 * Counts, for each game, what became of its moments until the session ends. Cuts are opened with
 * startCut and closed by the function it returns; settle takes the game's figures out of the map,
 * waits for open cuts and hands over a copy.
 */
import { countUp } from '../events/counts.ts'

/**
 * A cut that never reports back can hold up the end of a session no longer than this.
 */
const SETTLE_TIMEOUT_MS = 60_000
const MAX_COUNTED_KILLS = 5

type Counts = Readonly<Record<string, number>>

/** What became of a game's moments. */
export interface SettledStats {
  clips: number
  refusals: Counts
  ignored: Counts
  rounds: Counts
}

export interface GepSessionStats {
  /** Returns a function to report whether the clip was cut; only its first call counts. */
  startCut(owGameId: string): (wasCut: boolean) => void
  refused(owGameId: string, reason: string): void
  /** True the first time in a session. */
  ignored(owGameId: string, reason: string): boolean
  round(owGameId: string, round: { kills: number; shown: number; missed?: string }): void
  /** Ends the game's counting, once the clips that are being cut are done. */
  settle(owGameId: string): Promise<SettledStats>
}

/**
 * Unref'd, so that a waiting timer doesn't keep the process alive.
 */
const timer = (ms: number) => new Promise<void>((done) => setTimeout(done, ms).unref())

interface GameStats {
  clips: number
  refusals: Record<string, number>
  ignored: Record<string, number>
  rounds: Record<string, number>
  /**
   * Cuts begun but not yet reported; settle waits while this is above zero.
   */
  pending: number
  waiting: (() => void)[]
}

export function createGepSessionStats(sleep: (ms: number) => Promise<unknown> = timer): GepSessionStats {
  const games = new Map<string, GameStats>()

  function statsOf(owGameId: string): GameStats {
    const known = games.get(owGameId)
    if (known) return known
    const fresh: GameStats = { clips: 0, refusals: {}, ignored: {}, rounds: {}, pending: 0, waiting: [] }
    games.set(owGameId, fresh)
    return fresh
  }

  return {
    startCut(owGameId) {
      const stats = statsOf(owGameId)
      stats.pending += 1
      let finished = false
      return (wasCut) => {
        // Without this a second call would take pending below the true number, and settle would
        // stop waiting too early.
        if (finished) return
        finished = true
        if (wasCut) stats.clips += 1
        stats.pending -= 1
        // splice empties the list before the callbacks run, so each waiter is called once.
        if (stats.pending === 0) for (const proceed of stats.waiting.splice(0)) proceed()
      }
    },
    refused: (owGameId, reason) => void countUp(statsOf(owGameId).refusals, reason),
    ignored: (owGameId, reason) => countUp(statsOf(owGameId).ignored, reason) === 1,
    round(owGameId, { kills, shown, missed }) {
      const { rounds } = statsOf(owGameId)
      // Keeps the number of keys small: rounds of 5, 6 or 7 kills all count as kills_5.
      const counted = Math.min(kills, MAX_COUNTED_KILLS)
      countUp(rounds, `kills_${counted}`)
      if (shown > 0) countUp(rounds, `clipped_${counted}`)
      else if (missed) countUp(rounds, `missed_${missed}`)
    },
    async settle(owGameId) {
      const stats = statsOf(owGameId)
      // Dropped before the wait, so that a new session of the same game starts from zero. Cuts
      // already running still hold the old object and report into it.
      games.delete(owGameId)
      if (stats.pending > 0)
        await Promise.race([new Promise<void>((done) => stats.waiting.push(done)), sleep(SETTLE_TIMEOUT_MS)])
      // Read only after the wait, or the last clip would be missing.
      const { clips, refusals, ignored, rounds } = stats
      return { clips, refusals: { ...refusals }, ignored: { ...ignored }, rounds: { ...rounds } }
    },
  }
}
