/*
 * Connects the bridge channels for the window, elevation and telemetry to the objects behind them.
 * The window is looked up at each call, as there may be none. Ending the program is not decided
 * here: closing asks the window, and an elevated relaunch waits for the consent of `farewell`.
 */
import type { Handlers } from '../../shared/bridge/define.ts'
import type { capture, ElevationBlock, telemetry } from '../../shared/bridge/shell.ts'
import type { windowControls } from '../../shared/bridge/window-controls.ts'
import type { Elevation } from './start/elevation.ts'
import type { CaptureActionRelay } from './telemetry/capture-action-relay.ts'
import type { Farewell } from './window/farewell.ts'
import type { MainWindow } from './window/main-window.ts'
import type { RunningWork } from './window/running-work.ts'

/** The small families that belong to the shell itself. */
export interface ShellHandlers {
  windowControls: Handlers<typeof windowControls>
  capture: Handlers<typeof capture>
  telemetry: Handlers<typeof telemetry>
}

export function shellHandlers({
  mainWindow,
  farewell,
  runningWork,
  elevation,
  elevationBlock,
  captureActions,
}: {
  mainWindow: MainWindow
  farewell: Farewell
  runningWork: RunningWork
  elevation: Elevation
  elevationBlock: () => ElevationBlock
  captureActions: CaptureActionRelay
}): ShellHandlers {
  // `farewell.answer`, `runningWork.setPosting` and `elevationBlock` are handed over as bare
  // functions, so they must work without their own object as `this`.
  return {
    windowControls: {
      minimize: () => mainWindow.current?.minimize(),
      async toggleMaximize() {
        const window = mainWindow.current
        if (!window) return false
        // Read once before the wait, so that the action and the answer speak of the same target
        // state.
        const maximize = !window.isMaximized
        await (maximize ? window.maximize() : window.restore())
        return maximize
      },
      // Asks and does not close outright, so the window can still stay open.
      close: () => mainWindow.current?.askToClose(),
      answerEnd: farewell.answer,
      setPosting: runningWork.setPosting,
      isMaximized: () => mainWindow.current?.isMaximized ?? false,
    },

    capture: {
      getElevationBlocked: elevationBlock,
      async getElevation() {
        const state = await elevation.state()
        return { state, canRelaunch: elevation.canRelaunch(state) }
      },
      // The order matters: a relaunch ends this program, so consent comes first. A refusal answers
      // 'declined' and `relaunch` is never called.
      relaunchElevated: async () => ((await farewell.mayEnd()) ? elevation.relaunch() : 'declined'),
    },

    telemetry: { drainCaptureActions: () => captureActions.drain() },
  }
}
