import type { RecorderStatistics } from '../../platform/game-platform.ts'
import type { LoadTier } from './encoder-tuning.ts'
import type { GameMemory } from './game-memory.ts'
import { answerOverload, createLoadPressure, describeOverload } from './load-pressure.ts'

/** A buffer that has just begun strains the machine more than it will later. */
const SETTLE_MS = 30_000

/** Makes the recording lighter when the machine cannot keep pace. */
export interface LoadRelief {
  noteStarted(): void
  /**
   * What must happen to the running buffer now. The lighter settings for it, and for the game's next ones, are noted in
   * the game's memory.
   */
  judge(
    statistics: RecorderStatistics,
    buffer: { leavableEncoder: string | undefined } | undefined,
  ): 'rebuild' | 'disarm' | undefined
}

export function createLoadRelief(memory: Pick<GameMemory, 'load'>): LoadRelief {
  const pressure = createLoadPressure()
  let settlesSinceMs = 0

  function settle() {
    settlesSinceMs = performance.now()
    pressure.reset()
  }

  return {
    noteStarted: settle,
    judge(statistics, buffer) {
      const overload = pressure.record(statistics)
      if (!overload || !buffer || performance.now() - settlesSinceMs < SETTLE_MS) return undefined
      const { load } = memory
      const leavableEncoder = load.isSoftware || load.isRefused ? undefined : buffer.leavableEncoder
      const description = describeOverload(overload)
      const answer = answerOverload(overload, { tier: load.tier, leavableEncoder })
      if (answer === 'disable') {
        console.warn(`[recorder] ${description} at the lightest settings — disabling replay buffer for a while`)
        return 'disarm'
      }
      if (answer === 'software-encoder') {
        load.isSoftware = true
        console.warn(
          `[recorder] ${description} — the ${leavableEncoder} encoder is starved while the CPU is idle; rebuilding on obs_x264 (load tier ${load.tier})`,
        )
      } else {
        load.tier = (load.tier + 1) as LoadTier
        console.warn(`[recorder] ${description} — rebuilding the replay buffer lighter (load tier ${load.tier})`)
      }
      settle()
      return 'rebuild'
    },
  }
}
