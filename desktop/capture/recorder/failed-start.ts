/*
 * Turns a failed start into notes in the game's memory, from which the next start can be planned
 * differently. The causes are tested in order: a recorder that is still stopping teaches nothing,
 * and a failed hook ends the matter before plan or encoder is blamed. Past those two, one failure
 * can count against both the foreground plan and the encoder.
 */
import { ALREADY_RUNNING, type RecorderError } from '../../platform/game-platform.ts'
import type { CapturePlan } from './capture-plan.ts'
import { encoderRefused, type GameMemory } from './game-memory.ts'
import type { PreparedBuffer } from './prepare-buffer.ts'

const isStillStopping = (error: unknown) => {
  const { code, codeStr } = (error ?? {}) as Partial<RecorderError>
  return code === ALREADY_RUNNING || codeStr === 'AlreadyRunning'
}

/** Remembers what the next start for this game must do another way. */
export function learnFromFailedStart(
  memory: GameMemory,
  error: unknown,
  {
    prepared: { picture, askedEncoder },
    plan,
    gameKey,
    mode,
  }: { prepared: PreparedBuffer; plan: CapturePlan; gameKey: string | undefined; mode: 'auto' | 'screen' },
): void {
  if (isStillStopping(error)) {
    console.log('[recorder] the previous replay buffer is still stopping — retrying the start on the same plan')
    return
  }
  if (picture.isHooked) {
    // One failure is enough to mark the hook dead, whereas the foreground plan and the encoder are
    // given up at the second.
    memory.hookDeadKey = gameKey
    console.warn(
      '[recorder] game capture could not start — another capture app may hold the hook; falling back to window capture',
    )
    return
  }
  const isGamesForeground = plan === 'foreground' && gameKey && mode !== 'screen'
  if (isGamesForeground && memory.foregroundFailed(gameKey))
    console.warn('[recorder] the composited plan could not start twice — falling back to hooking the game process')
  if (askedEncoder && encoderRefused(memory.load))
    console.warn(
      `[recorder] the recorder refused encoder ${askedEncoder} twice — using its default for the rest of this game`,
    )
}
