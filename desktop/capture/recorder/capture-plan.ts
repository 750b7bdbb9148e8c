import type { RecorderMonitor } from '../../platform/game-platform.ts'
import { isSameProgram } from '../../processes/program-name.ts'
import { gameKeyOf, type CaptureWindow, type GameProcess } from '../following/game-process.ts'

/**
 * How the game's picture is taken: by hooking its process, by recording what the player sees (the window or its
 * monitor), or by finding the game's own window first.
 */
export type CapturePlan = 'process' | 'foreground' | 'game-window'

export interface PlanInput {
  window: CaptureWindow | undefined
  game: GameProcess | undefined
  mode: 'auto' | 'screen'
  /** The game whose process cannot be hooked. */
  hookDeadKey: string | undefined
  /** The game for which recording the foreground did not start. */
  foregroundRefusedKey: string | undefined
}

export function chooseCapturePlan({ window, game, mode, hookDeadKey, foregroundRefusedKey }: PlanInput): CapturePlan {
  const key = gameKeyOf(game)
  const isKnown = key !== undefined
  if (game?.injectionBlocked || game?.oopo || (isKnown && key === hookDeadKey)) return 'game-window'
  if (!isKnown || mode === 'screen') return 'foreground'
  if (key === foregroundRefusedKey) return 'process'
  return isSameProgram(window?.processName, game?.executable) ? 'foreground' : 'process'
}

export interface WindowTarget {
  executable: string
  windowTitle?: string
  size?: { width: number; height: number }
}

const evenSize = (size = 0) => (Number.isFinite(size) ? Math.floor(size / 2) * 2 : 0)

/**
 * The window to record, also when it fills the screen: its monitor would show our banners too. Nothing when too little
 * is known of it.
 */
export function windowTargetOf(window: CaptureWindow | undefined, mode: PlanInput['mode']): WindowTarget | undefined {
  if (mode === 'screen' || window?.fullscreen === undefined || !window.processName) return undefined
  const [width, height] = [evenSize(window.clientWidth), evenSize(window.clientHeight)]
  const windowTitle = window.title.trim()
  return {
    executable: window.processName,
    ...(windowTitle && { windowTitle }),
    ...(width > 0 && height > 0 && { size: { width, height } }),
  }
}

/** The monitor that shows the window, else the main one. */
export function chooseMonitor(
  monitors: readonly RecorderMonitor[],
  window: CaptureWindow | undefined,
): RecorderMonitor | undefined {
  const device = window?.monitorDevice
  const shortDevice = device?.replace(/^\\\\\.\\/, '')
  return (
    (device && monitors.find(({ id, altId }) => altId === shortDevice || altId === device || id === device)) ||
    monitors.find(({ rect }) => rect.left === window?.monitorLeft && rect.top === window.monitorTop) ||
    monitors.find(({ primary }) => primary) ||
    monitors[0]
  )
}
