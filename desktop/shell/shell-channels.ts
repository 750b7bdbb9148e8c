/*
 * Connects the bridge channels of the shell to the objects that do the work. Handlers look up the
 * current window and the neighbours when they are called, so they also answer while one of these
 * is absent, mostly with a neutral value such as false, null or a count of 0. Closing the window
 * and the prompt about failed clips combine two sources; most other handlers pass the call on.
 */
import type { Handlers } from '../../shared/bridge/define.ts'
import type { gameState } from '../../shared/bridge/game-state.ts'
import type { appStatus, capture, diagnostics, telemetry } from '../../shared/bridge/shell.ts'
import type { windowControls } from '../../shared/bridge/window-controls.ts'
import type { CaptureLock } from './game/capture-lock.ts'
import type { GameWatch } from './game/game-watch.ts'
import type { HeldSessionReview } from './game/session-review.ts'
import type { Neighbours } from './neighbours.ts'
import type { Elevation } from './start/elevation.ts'
import type { CaptureActionRelay } from './telemetry/capture-action-relay.ts'
import type { BackgroundRun } from './window/background-run.ts'
import type { MainWindow } from './window/main-window.ts'

/** The small families that belong to the shell itself. */
export interface ShellHandlers {
  windowControls: Handlers<typeof windowControls>
  gameState: Handlers<typeof gameState>
  capture: Handlers<typeof capture>
  diagnostics: Handlers<typeof diagnostics>
  telemetry: Handlers<typeof telemetry>
  appStatus: Handlers<typeof appStatus>
}

export function shellHandlers(options: {
  mainWindow: MainWindow
  backgroundRun: BackgroundRun
  gameWatch: GameWatch
  sessionReview: HeldSessionReview
  elevation: Elevation
  captureActions: CaptureActionRelay
  captureLock: CaptureLock
  neighbours: Neighbours
}): ShellHandlers {
  const { mainWindow, backgroundRun, gameWatch, sessionReview, elevation, captureActions, captureLock } = options
  // The members of `neighbours` are read at each call and not taken out here, so one that is set
  // later is still found.
  const { neighbours } = options

  return {
    windowControls: {
      minimize: () => mainWindow.current?.minimize(),
      async toggleMaximize() {
        const window = mainWindow.current
        if (!window) return false
        // The target state is settled before the wait. It is also the answer, so the page need not
        // ask again.
        const maximize = !window.isMaximized
        await (maximize ? window.maximize() : window.restore())
        return maximize
      },
      /** Ends as if the user had closed the window by its frame. */
      async close() {
        const window = mainWindow.current
        // `decideClose` chooses between hiding, which leaves the window in existence, and closing
        // it. Without a window nothing is decided.
        if (window) await (backgroundRun.decideClose() === 'hide' ? window.hide() : window.close())
      },
      isMaximized: () => mainWindow.current?.isMaximized ?? false,
    },

    gameState: {
      async getArmedGame() {
        // Null means that no buffer is armed, or that there is no recorder. An armed buffer whose
        // game has no known name answers `{ name: null }`, so the page can tell the two apart.
        if (!neighbours.recorder?.isBufferArmed()) return null
        return { name: (await neighbours.captureActions?.armedGameName()) ?? null }
      },
      isInGame: () => gameWatch.isGameInFront(),
      takeSessionReview: () => sessionReview.take(),
    },

    capture: {
      getElevationBlocked: () => ({
        blocked: neighbours.overlay?.isElevationBlocked() ?? false,
        game: neighbours.overlay?.getElevationBlockedGame() ?? null,
      }),
      async getElevation() {
        const state = await elevation.state()
        // Whether a relaunch is possible is judged from the same state that is answered, so the
        // two fields agree.
        return { state, canRelaunch: elevation.canRelaunch(state) }
      },
      relaunchElevated: () => elevation.relaunch(),
    },

    diagnostics: {
      getClipFailures: () => ({ count: neighbours.clipFailures?.unsentCount() ?? 0 }),
      // A note that is not a text is left out, and the failures are sent without it. Without the
      // neighbour there is nothing to send, which counts as success.
      sendClipFailures: (note) =>
        neighbours.clipFailures?.send(typeof note === 'string' ? note : undefined) ?? { ok: true },
      dismissClipFailures: () => neighbours.clipFailures?.dismiss(),
      // The listener is announced first, so that a prompt raised by the next call has somebody to
      // receive it. The second call is told whether a game is running.
      checkPrompt() {
        neighbours.clipFailures?.promptListenerAttached()
        neighbours.clipFailures?.maybePrompt(gameWatch.isInGame())
      },
    },

    telemetry: { drainCaptureActions: () => captureActions.drain() },
    appStatus: { setCaptureLock: (reason) => captureLock.set(reason) },
  }
}
