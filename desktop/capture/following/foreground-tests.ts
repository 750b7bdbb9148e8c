import { isSameProgram } from '../../processes/program-name.ts'
import type { ForegroundWindow } from './game-monitor.ts'
import type { GameProcess } from './game-process.ts'

/** Each test looks at the foreground on every poll and says when the recorder must choose its source anew. */

const POLLS = 2

/** Answers true once, on the second of two polls in a row that saw the same. */
function createStreak() {
  let key: string | undefined
  let polls = 0
  let firedFor: string | undefined

  function interrupt() {
    key = undefined
    polls = 0
  }

  return {
    interrupt,
    note(seen: string) {
      polls = seen === key ? polls + 1 : 1
      key = seen
      if (polls < POLLS || firedFor === seen) return false
      firedFor = seen
      return true
    },
    reset() {
      interrupt()
      firedFor = undefined
    },
  }
}

/** Notices when a game that the platform can't draw into comes back to the front. */
export interface InjectionBlockedReturn {
  note(game: GameProcess | undefined, foreground: ForegroundWindow): boolean
  reset(): void
}

export function createInjectionBlockedReturn(): InjectionBlockedReturn {
  let followed: { executable: string; state: 'away' | 'done' } | undefined

  return {
    note(game, foreground) {
      if (!game?.executable || !(game.injectionBlocked || game.oopo)) return false
      const { executable } = game
      const inFront = isSameProgram(executable, foreground.processName)
      if (!followed || !isSameProgram(followed.executable, executable)) {
        followed = { executable, state: inFront ? 'done' : 'away' }
        return false
      }
      if (!inFront || followed.state === 'done') return false
      followed.state = 'done'
      return true
    },
    reset() {
      followed = undefined
    },
  }
}

/** Notices when the game goes from a window to full screen, or back. */
export interface FullscreenFlip {
  note(armed: { executable: string; fullscreen: boolean } | undefined, foreground: ForegroundWindow): boolean
  reset(): void
}

export function createFullscreenFlip(): FullscreenFlip {
  const streak = createStreak()
  return {
    reset: streak.reset,
    note(armed, { processName, fullscreen }) {
      if (!armed || fullscreen === undefined || !isSameProgram(armed.executable, processName)) streak.interrupt()
      else if (fullscreen === armed.fullscreen) streak.reset()
      else return streak.note(`${armed.executable} ${fullscreen}`)
      return false
    },
  }
}

/** Notices when the window that is being recorded has gone, while a game is in front. */
export interface WindowGone {
  /** Answers the program whose window has gone. */
  note(gameInFront: boolean): Promise<string | undefined>
  reset(): void
}

export function createWindowGone({
  armedExecutable,
  activeGame,
  windowAlive,
}: {
  armedExecutable: () => string | undefined
  activeGame: () => string | undefined
  /** Undefined when nobody can tell. */
  windowAlive: (executable: string) => Promise<boolean | undefined>
}): WindowGone {
  const streak = createStreak()
  let checking = false

  async function isAlive(executable: string) {
    checking = true
    try {
      return await windowAlive(executable)
    } catch {
      return undefined
    } finally {
      checking = false
    }
  }

  return {
    reset: streak.reset,
    async note(gameInFront) {
      const executable = armedExecutable()
      if (!executable || checking) return undefined
      const alive = await isAlive(executable)
      if (armedExecutable() !== executable) return undefined
      if (alive) streak.reset()
      else if (alive === undefined || !gameInFront || isSameProgram(activeGame(), executable)) streak.interrupt()
      else if (streak.note(executable)) return executable
      return undefined
    },
  }
}
