import type { EndAnswer } from '../../../shared/bridge/window-controls.ts'
import type { MainWindow } from './main-window.ts'
import type { Work } from './running-work.ts'

/** A page that works has answered within this time whether it has something to ask. */
const ANSWER_MS = 1000

/**
 * Asks the player before something ends Kestova, and with it what is not finished: first the host, once, about all that
 * is running, then the page about its texts. So nobody gives up a text and then stays because of an upload.
 */
export interface Farewell {
  /**
   * True at once if nothing would be lost, else when the player agrees. A later wish replaces an earlier one, which gets
   * false.
   */
  mayEnd(): Promise<boolean>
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
  /** Answers the wish that still waits. */
  let answerWish: ((mayEnd: boolean) => void) | undefined
  let patience: NodeJS.Timeout | undefined
  let isAsking = false

  function settle(mayEnd: boolean) {
    answerWish?.(mayEnd)
    answerWish = undefined
  }

  function stay() {
    settle(false)
    onStay()
  }

  async function agrees(work: readonly Work[]) {
    isAsking = true
    try {
      return await givesUp(work)
    } catch (error) {
      console.warn('[shell] could not ask about the work that the end of Kestova stops', error)
      return true
    } finally {
      isAsking = false
    }
  }

  async function begin() {
    if (isAsking) return // the player's answer counts for the newest wish
    const work = running()
    if (work.length > 0 && !(await agrees(work))) {
      stay()
      return mainWindow.bringForward()
    }
    if (!mainWindow.isPageReady) return settle(true)
    patience = setTimeout(settle, ANSWER_MS, true)
    ask()
  }

  return {
    mayEnd() {
      settle(false)
      clearTimeout(patience)
      const answer = new Promise<boolean>((resolve) => (answerWish = resolve))
      void begin()
      return answer
    },
    async answer(answer) {
      clearTimeout(patience)
      if (isAsking) return // an answer to an earlier wish; the page is asked again
      if (answer === 'go') settle(true)
      else if (answer === 'staying') stay()
      else await mainWindow.bringForward()
    },
  }
}
