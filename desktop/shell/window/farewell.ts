import type { EndAnswer } from '../../../shared/bridge/window-controls.ts'
import type { MainWindow } from './main-window.ts'

/** A page that works has answered within this time whether it has something to ask. */
const ANSWER_MS = 1000

/** Lets the page ask its player before something ends Kestova, and with it what is not saved yet. */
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
}: {
  mainWindow: Pick<MainWindow, 'isPageReady' | 'bringForward'>
  ask: () => void
}): Farewell {
  let wanted: (() => void) | undefined
  let patience: NodeJS.Timeout | undefined

  function proceed() {
    clearTimeout(patience)
    const end = wanted
    wanted = undefined
    end?.()
  }

  return {
    before(end) {
      wanted = end
      clearTimeout(patience)
      if (!mainWindow.isPageReady) return proceed()
      patience = setTimeout(proceed, ANSWER_MS)
      ask()
    },
    async answer(answer) {
      if (answer === 'go') return proceed()
      clearTimeout(patience)
      await mainWindow.bringForward()
    },
  }
}
