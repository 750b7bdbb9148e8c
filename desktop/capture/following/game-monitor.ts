import type { ForegroundInfo } from '../../platform/sidecar-protocol.ts'
import { isRunning } from '../../processes/is-running.ts'

const POLL_MS = 2_000
/** After so many polls in a row without the game, the player counts as having left it. */
const MISSES_TO_LEAVE = 2
const FALLBACK_AFTER_MS = 5_000
const FALLBACK_EVERY_MS = 600_000

/** What is known of the window that the player looks at. */
export type ForegroundWindow = Pick<ForegroundInfo, 'processName' | 'title' | 'isGame'> & Partial<ForegroundInfo>

export interface HeldGameWindow {
  processName: string
  title: string
  processPath?: string
}

/** Says, every two seconds, whether the player is in a game. */
export interface GameMonitor {
  /** The last game in front, until the player has left it. */
  heldGameWindow(): HeldGameWindow | undefined
  stop(): void
}

interface GameMonitorOptions {
  sidecar: {
    isAvailable(): boolean
    foreground(): Promise<ForegroundWindow>
    /** Undefined when it cannot tell. */
    windowAlive(window: { hwnd: number }): Promise<boolean | undefined>
  }
  /** A capture is being taken, and its own window may be in front of the game. */
  isBusy(): boolean
  overlaySeesGame(): boolean
  /** Whether this is the process of the game that the overlay sees. */
  isOverlayGame(pid: number): boolean
  isBufferScopedTo(executable: string): boolean
  onInGameChanged(entered: boolean, window?: ForegroundWindow): void
  whileInGame(window: ForegroundWindow): void | Promise<void>
  /** Another game has taken the place of the one before. */
  onSessionGameChanged(window: ForegroundWindow): void
  /** The player looks at the game, or away from it while it may still run. */
  onGameInViewChanged(isInView: boolean): void
  /** Soon after a game was entered. */
  bannerFallback(): void
  isProcessRunning?: (pid: number) => boolean
}

interface HeldWindow {
  hwnd: number
  pid: number
  processName: string
}

export function startGameMonitor(options: GameMonitorOptions): GameMonitor {
  const { sidecar, isProcessRunning = isRunning } = options
  let held: HeldWindow | undefined
  /** The game that clips are named after. Kept after its window has gone, because the buffer still shows it. */
  let played: HeldGameWindow | undefined
  let isInGame = false
  let misses = 0
  let isGameInView = false
  let isPolling = false
  let hasStopped = false
  let fallbackAtMs = -Infinity
  let fallbackTimer: NodeJS.Timeout | undefined

  /** Follows the game's window; true when another game has taken its place. */
  async function followWindow(foreground: ForegroundWindow): Promise<boolean> {
    const { isGame, hwnd, pid, processName, title, processPath } = foreground
    if (isGame) {
      const before = held
      const isKnown = hwnd !== undefined && pid !== undefined
      played = { processName, title, ...(processPath && { processPath }) }
      held = isKnown ? { hwnd, pid, processName } : undefined
      return isKnown && before !== undefined && before.pid !== pid
    }
    if (!held) return false
    const isHeldWindow = held.hwnd === hwnd
    if (isHeldWindow || !options.isBufferScopedTo(held.processName)) held = undefined
    else if ((await sidecar.windowAlive({ hwnd: held.hwnd }).catch(() => undefined)) === false) held = undefined
    return false
  }

  function noteGame(isSeen: boolean, window?: ForegroundWindow) {
    misses = isSeen ? 0 : misses + 1
    const wasInGame = isInGame
    isInGame = isSeen || (wasInGame && misses < MISSES_TO_LEAVE)
    if (isInGame === wasInGame) return
    if (isInGame) {
      options.onInGameChanged(true, window)
      scheduleFallback()
    } else {
      held = undefined
      played = undefined
      clearTimeout(fallbackTimer)
      options.onInGameChanged(false)
    }
  }

  function noteView(isGame: boolean) {
    if (isGame === isGameInView) return
    isGameInView = isGame
    options.onGameInViewChanged(isGame)
  }

  function scheduleFallback() {
    if (performance.now() - fallbackAtMs <= FALLBACK_EVERY_MS) return
    fallbackAtMs = performance.now()
    fallbackTimer = setTimeout(options.bannerFallback, FALLBACK_AFTER_MS)
  }

  async function look() {
    const foreground = sidecar.isAvailable() ? await sidecar.foreground().catch(() => undefined) : undefined
    if (hasStopped) return
    // It isn't known what is in front. The player counts as in the game only if that is certain to be running.
    if (!foreground) {
      if (isInGame) noteGame(options.overlaySeesGame() || (held !== undefined && isProcessRunning(held.pid)))
      if (!sidecar.isAvailable()) noteView(isInGame)
      return
    }
    const hasSwapped = await followWindow(foreground)
    if (hasStopped) return

    const wasInGame = isInGame
    noteView(foreground.isGame || (foreground.pid !== undefined && options.isOverlayGame(foreground.pid)))
    noteGame(foreground.isGame || options.overlaySeesGame() || (wasInGame && held !== undefined), foreground)
    if (!isInGame) return
    if (wasInGame && hasSwapped && !options.overlaySeesGame()) options.onSessionGameChanged(foreground)
    await options.whileInGame(foreground)
  }

  /** A screenshot may lie open for long over a game that has ended meanwhile. */
  function lookWhileBusy() {
    const hasEnded = held !== undefined && !isProcessRunning(held.pid) && !options.overlaySeesGame()
    if (!isInGame || !hasEnded) return
    noteGame(false)
    noteView(false)
  }

  async function poll() {
    if (isPolling) return
    if (options.isBusy()) return lookWhileBusy()
    isPolling = true
    try {
      await look()
    } catch (error) {
      console.warn('[game-monitor] a look at the foreground failed', error)
    } finally {
      isPolling = false
    }
  }

  void poll()
  const timer = setInterval(() => void poll(), POLL_MS)

  return {
    heldGameWindow: () => played,
    stop() {
      hasStopped = true
      clearInterval(timer)
      clearTimeout(fallbackTimer)
      held = undefined
      played = undefined
      isInGame = false
    },
  }
}
