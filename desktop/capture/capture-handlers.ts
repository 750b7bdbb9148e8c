/*
 * Answers the page's calls by passing them on to the recorder, the game watch, the session review,
 * the failure diagnostics and the capture lock, and keeps no state itself. The recorder comes
 * through a function, since there may be none when a call arrives.
 */
import type { Handlers } from '../../shared/bridge/define.ts'
import type { gameState } from '../../shared/bridge/game-state.ts'
import type { appStatus, diagnostics } from '../../shared/bridge/shell.ts'
import type { CaptureLock } from './actions/capture-lock.ts'
import type { ClipDiagnostics } from './diagnostics/clip-diagnostics.ts'
import type { GameWatch } from './following/game-watch.ts'
import type { HeldSessionReview } from './following/session-review.ts'
import type { ClipGames } from './games/clip-games.ts'
import type { RecorderService } from './recorder/recorder-service.ts'

/** Tells the page what is played, what went wrong with clips, and hears from it when nothing may be captured. */
export function createCaptureHandlers({
  recorder,
  clipGames,
  gameWatch,
  sessionReview,
  clipFailures,
  lock,
}: {
  recorder: () => RecorderService | undefined
  clipGames: ClipGames
  gameWatch: GameWatch
  sessionReview: HeldSessionReview
  clipFailures: ClipDiagnostics
  lock: CaptureLock
}): {
  gameState: Handlers<typeof gameState>
  diagnostics: Handlers<typeof diagnostics>
  appStatus: Handlers<typeof appStatus>
} {
  return {
    gameState: {
      async getArmedGame() {
        if (!recorder()?.isBufferArmed()) return null
        // The recorder is looked up again after this wait and may be gone by then, hence the
        // fallbacks to 0 and false below.
        const name = (await clipGames.armedGameName()) ?? null
        return { name, height: recorder()?.armedHeight() ?? 0, hasSound: recorder()?.armedWithOutput() ?? false }
      },
      isInGame: gameWatch.isGameInFront,
      takeSessionReview: sessionReview.take,
    },
    diagnostics: {
      getClipFailures: () => ({ count: clipFailures.unsentCount() }),
      // Types don't bind what the page sends at run time, so anything but a string counts as no
      // note.
      sendClipFailures: (note) => clipFailures.send(typeof note === 'string' ? note : undefined),
      dismissClipFailures: clipFailures.dismiss,
      checkPrompt() {
        // Must come first: it clears the flag that makes `maybePrompt` return early once the
        // player was asked.
        clipFailures.promptListenerAttached()
        clipFailures.maybePrompt(gameWatch.isInGame())
      },
    },
    appStatus: { setCaptureLock: (reason) => lock.set(reason) },
  }
}
