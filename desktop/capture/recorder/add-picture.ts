/*
 * Turns a capture plan into a picture source on the settings builder, stepping down to the next
 * kind of source when one is refused. A process plan tries the game's process first and then its
 * window by executable name; other plans begin with a window, and a whole monitor comes last.
 * Before leaving the process for another source, and again before the monitor, it asks whether the
 * game still has a window. The result tells which step succeeded, and undefined means that there
 * is nothing to record.
 */
import type { RecorderInformation, SettingsBuilder } from '../../platform/game-platform.ts'
import type { GameWindowInfo } from '../../platform/sidecar-protocol.ts'
import { isSameProgram } from '../../processes/program-name.ts'
import type { CaptureWindow, GameProcess } from '../following/game-process.ts'
import { chooseMonitor, windowTargetOf, type CapturePlan } from './capture-plan.ts'

/** Asks where a game's own window is; nothing while nobody can tell. */
export type FindGameWindow = (game: Pick<GameProcess, 'pid' | 'executable'>) => Promise<GameWindowInfo | undefined>

export interface CaptureMode {
  executable: string
  fullscreen: boolean
}

/** What the buffer will show. */
export interface AddedPicture {
  /** The game's own process gives the picture. */
  isHooked: boolean
  /**
   * Set only by the window step of addPicture, not by the window fallback in addGameProcess. The
   * buffer keeper compares it with the window now shown to decide whether a rebuild is needed.
   */
  windowExecutable?: string
  /** The recorded window's size, when it is known. */
  canvas?: { width: number; height: number }
  /** The window and display mode that the choice was made for. */
  mode?: CaptureMode | undefined
}

interface PictureRequest {
  plan: CapturePlan
  window: CaptureWindow | undefined
  game: GameProcess | undefined
  mode: 'auto' | 'screen'
  monitors: RecorderInformation['monitors']
  findGameWindow: FindGameWindow
}

type AddedByProcess = 'hook' | 'window' | undefined

function addGameProcess(builder: SettingsBuilder, { pid, executable }: GameProcess): AddedByProcess {
  // The name stands in only when the pid is null or undefined. With neither, addPicture goes on to
  // its next step.
  const gameProcess = pid ?? executable
  if (gameProcess === undefined) return undefined
  try {
    builder.addGameSource({ gameProcess })
    console.log(`[recorder] game capture: ${gameProcess}`)
    return 'hook'
  } catch (error) {
    console.warn('[recorder] addGameSource refused the process', error)
  }
  if (!executable) {
    console.warn(
      '[recorder] addGameSource refused and no executable to capture by window — falling back to the foreground plan',
    )
    return undefined
  }
  try {
    builder.addWindowSource({ executable, clientArea: true })
    console.log(`[recorder] game window capture (addGameSource refused): ${executable}`)
    return 'window'
  } catch (error) {
    console.warn('[recorder] game window capture failed — falling back to the foreground plan', error)
    return undefined
  }
}

/**
 * A lookup that fails or finds nothing leaves the given window, but only if it belongs to the
 * game's program. Otherwise the result is undefined, so another program's window is never taken
 * for the game's.
 */
async function locateGameWindow({ window, game, findGameWindow }: PictureRequest): Promise<CaptureWindow | undefined> {
  if (!game) return window
  const found = await findGameWindow(game).catch((error: unknown) => {
    console.warn('[recorder] could not locate the game window', error)
    return undefined
  })
  if (found?.found) return { ...found, processName: found.processName || (game.executable ?? '') }
  return isSameProgram(window?.processName, game.executable) ? window : undefined
}

/** Whether the game has ended before its recording could begin. What the screen shows then is private. */
async function hasEnded({ window, game, mode, findGameWindow }: PictureRequest) {
  // A monitor chosen by the player is recorded whether or not a game runs.
  if (mode === 'screen') return false
  // The window in front is asked about too, unless it is known not to be a game, because the game
  // itself may be unknown.
  const inFront = window?.processName && window.isGame !== false ? [{ executable: window.processName }] : []
  const programs = [...(game ? [game] : []), ...inFront]
  const found = await Promise.all(programs.map((program) => findGameWindow(program).catch(() => undefined)))
  // Only a clear "not found" from every program counts. A failed lookup gives undefined, so one
  // false and one undefined mean "not gone". The length check is needed because every() is true
  // for an empty list.
  const isGone = found.length > 0 && found.every((each) => each?.found === false)
  if (isGone) console.log('[recorder] the game has no window any more — nothing to capture')
  return isGone
}

/**
 * An unknown display mode stays undefined instead of passing for windowed.
 */
export const modeOf = (window: CaptureWindow | undefined): CaptureMode | undefined =>
  window?.fullscreen === undefined ? undefined : { executable: window.processName, fullscreen: window.fullscreen }

/** Adds the picture that the plan asks for, or the next best one; nothing when the game is gone, or every monitor. */
export async function addPicture(builder: SettingsBuilder, request: PictureRequest): Promise<AddedPicture | undefined> {
  const { plan, game, mode, monitors } = request
  const byProcess = plan === 'process' && game ? addGameProcess(builder, game) : undefined
  if (byProcess) return { isHooked: byProcess === 'hook' }
  if (plan === 'process' && (await hasEnded(request))) return undefined

  const window = plan === 'game-window' ? await locateGameWindow(request) : request.window
  const target = windowTargetOf(window, mode)
  if (target) {
    const { executable, windowTitle, size } = target
    try {
      builder.addWindowSource({ executable, windowTitle, clientArea: true })
      console.log(`[recorder] window capture: ${executable} ${size?.width ?? '?'}x${size?.height ?? '?'}`)
      return { isHooked: false, windowExecutable: executable, mode: modeOf(window), ...(size && { canvas: size }) }
    } catch (error) {
      console.warn('[recorder] window capture source failed', error)
    }
  }
  // The monitor shows whatever is on the screen, so the game is looked up again after the window
  // step has failed or had no target.
  if (await hasEnded(request)) return undefined

  const monitor = chooseMonitor(monitors, window)
  if (!monitor) {
    console.warn('[recorder] no monitor available to capture')
    return undefined
  }
  // No try surrounds this last step: an error here rejects addPicture.
  builder.addScreenSource({ monitorId: monitor.id })
  console.log(`[recorder] monitor capture: ${monitor.id}`)
  return { isHooked: false }
}
