import type { EndAnswer } from '../../../shared/bridge/window-controls.ts'
import type { MainWindow } from './main-window.ts'

/** A page that works has answered within this time whether it has something to ask. */
const ANSWER_MS = 1000

/**
 * Asks the player before something ends Kestova, and with it what is not saved yet. The page asks about its texts, then the
 * host about captions that are being drawn.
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
  isBurning,
  givesBurnUp,
  onStay,
}: {
  mainWindow: Pick<MainWindow, 'isPageReady' | 'bringForward'>
  ask: () => void
  /** Captions are being drawn into a clip. */
  isBurning: () => boolean
  /** Asks the player whether Kestova may end all the same. */
  givesBurnUp: () => Promise<boolean>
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

  async function askAboutBurn() {
    isAsking = true
    try {
      if (await givesBurnUp()) return
      stay()
      await mainWindow.bringForward()
    } catch (error) {
      console.warn('[captions] could not ask about the burn that the end of Kestova stops', error)
    } finally {
      isAsking = false
    }
  }

  async function proceed() {
    clearTimeout(patience)
    if (isAsking) return // the answer counts for the newest wish
    if (isBurning()) await askAboutBurn()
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
      if (answer === 'staying') return stay()
      clearTimeout(patience)
      await mainWindow.bringForward()
    },
  }
}
