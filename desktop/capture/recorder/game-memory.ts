import type { LoadTier } from './encoder-tuning.ts'

const REFUSALS = 2

/** What was learnt while the present game was recorded. It ends with the game. */
export interface GameMemory {
  /** The game whose process could not be hooked, or never gave a picture. */
  hookDeadKey: string | undefined
  /** The game for which the foreground's window or monitor did not start twice. */
  foregroundRefusedKey: string | undefined
  load: EncoderMemory
  /** Notes a foreground plan that did not start; true when the game's process is to be hooked from now on. */
  foregroundFailed(gameKey: string): boolean
  foregroundWorked(): void
  forget(): void
}

export interface EncoderMemory {
  tier: LoadTier
  refusals: number
  /** The chosen encoder was refused too often; the package's own choice is used. */
  isRefused: boolean
  /** The hardware encoder could not keep pace. */
  isSoftware: boolean
}

export const freshLoad = (): EncoderMemory => ({ tier: 0, refusals: 0, isRefused: false, isSoftware: false })

export function createGameMemory(): GameMemory {
  let failures: { gameKey: string; count: number } | undefined

  const memory: GameMemory = {
    hookDeadKey: undefined,
    foregroundRefusedKey: undefined,
    load: freshLoad(),
    foregroundFailed(gameKey) {
      failures = { gameKey, count: failures?.gameKey === gameKey ? failures.count + 1 : 1 }
      if (failures.count < REFUSALS) return false
      memory.foregroundRefusedKey = gameKey
      return true
    },
    foregroundWorked() {
      failures = undefined
    },
    forget() {
      failures = undefined
      memory.hookDeadKey = undefined
      memory.foregroundRefusedKey = undefined
      memory.load = freshLoad()
    },
  }
  return memory
}

/** Notes that the encoder asked for did not start; true when it is not asked for again. */
export function encoderRefused(load: EncoderMemory): boolean {
  load.refusals += 1
  if (load.refusals < REFUSALS) return false
  load.isRefused = true
  return true
}
