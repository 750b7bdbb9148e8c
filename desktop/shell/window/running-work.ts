import { captions } from '../../../shared/bridge/captions.ts'
import type { Family, Handlers } from '../../../shared/bridge/define.ts'
import { exportFamily } from '../../../shared/bridge/exports.ts'
import { media } from '../../../shared/bridge/media.ts'

export type Work = 'posts' | 'uploads' | 'edits' | 'exports' | 'captions'

/** The requests of pages that the end of the program cuts off. All others are quick, or go on after the next start. */
const WORK = new Map<unknown, Work>([
  [media.uploadClip, 'posts'],
  [media.uploadScreenshot, 'posts'],
  [media.publishStagedClip, 'posts'],
  [media.uploadClipToCloud, 'uploads'],
  [media.uploadScreenshotToCloud, 'uploads'],
  [media.uploadPickedFileToCloud, 'uploads'],
  [media.trimClip, 'edits'],
  [media.trimClipSections, 'edits'],
  [media.setClipMicGain, 'edits'],
  [media.removeClipCamera, 'edits'],
  [media.revertClip, 'edits'],
  [exportFamily.session, 'exports'],
  [exportFamily.clips, 'exports'],
  [captions.burn, 'captions'],
])

/** What players have asked for, and would have to ask for again if the program ended now. */
export interface RunningWork {
  list(): readonly Work[]
  /** Whether the page has a post on its way by itself. */
  setPosting(isPosting: boolean): void
  /** Handlers that do the same, and are listed while they work. */
  listed<F extends Family>(family: F, handlers: Handlers<F>): Handlers<F>
}

type Handler = (...args: unknown[]) => unknown

export function createRunningWork(): RunningWork {
  const running = new Map<symbol, Work>()
  const ofPage = Symbol('posts of the page')

  const listedAs =
    (work: Work, handler: Handler): Handler =>
    async (...args) => {
      const request = Symbol(work)
      running.set(request, work)
      try {
        return await handler(...args)
      } finally {
        running.delete(request)
      }
    }

  return {
    list: () => [...new Set(running.values())],
    setPosting(isPosting) {
      if (isPosting) running.set(ofPage, 'posts')
      else running.delete(ofPage)
    },
    listed<F extends Family>(family: F, handlers: Handlers<F>) {
      const entries = Object.entries(handlers as Record<string, Handler>).map(([name, handler]) => {
        const work = WORK.get(family[name])
        return [name, work ? listedAs(work, handler) : handler]
      })
      return Object.fromEntries(entries) as Handlers<F>
    },
  }
}
