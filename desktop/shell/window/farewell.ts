import type { EndAnswer } from '../../../shared/bridge/window-controls.ts'
import type { MainWindow } from './main-window.ts'
import type { Work } from './running-work.ts'

/** A page that works has answered within this time whether it has something to ask. */
const ANSWER_MS = 1000

/**
 * Asks the player before something ends Kestova, and with it what is not finished. The page asks about its texts, then the
 * host once about all that is still running.
 */
export interface Farewell {
  /**
   * Calls `end` at once if nothing would be lost, else once the player has agreed. A later call replaces an earlier
   * one.
   */
  before(end: () => void): void
  /** The page's answer. */
  answer(answer: EndAnswer): Promise<void>
}

export function createFarewell({
  mainWindow,
  ask,
  running,
  givesUp,
  onStay,
}: {
  mainWindow: Pick<MainWindow, 'isPageReady' | 'bringForward'>
  ask: () => void
  running: () => readonly Work[]
  /** Asks the player whether Kestova may end all the same. */
  givesUp: (work: readonly Work[]) => Promise<boolean>
  /** The player wants Kestova to go on. */
  onStay: () => void
}): Farewell {
  let wanted: (() => void) | undefined
  let patience: NodeJS.Timeout | undefined
  let isAsking = false

  function stay() {
    wanted = undefined
    onStay()
  }

  async function askAbout(work: readonly Work[]) {
    isAsking = true
    try {
      if (await givesUp(work)) return
      stay()
      await mainWindow.bringForward()
    } catch (error) {
      console.warn('[shell] could not ask about the work that the end of Kestova stops', error)
    } finally {
      isAsking = false
    }
  }

  async function proceed(work = running()) {
    clearTimeout(patience)
    if (isAsking) return // the answer counts for the newest wish
    if (work.length > 0) await askAbout(work)
    const end = wanted
    wanted = undefined
    end?.()
  }

  return {
    before(end) {
      wanted = end
      clearTimeout(patience)
      if (!mainWindow.isPageReady) return void proceed()
      patience = setTimeout(() => void proceed(), ANSWER_MS)
      ask()
    },
    async answer(answer) {
      if (answer === 'go') return proceed()
      if (answer === 'posting') return proceed([...new Set<Work>(['posts', ...running()])])
      if (answer === 'staying') return stay()
      clearTimeout(patience)
      await mainWindow.bringForward()
    },
  }
}
