import { basename } from 'node:path'
import type { LibraryCore } from '../library-core.ts'

interface ClipFile {
  path: string
}

/** Automatic clips may be deleted in favour of better ones, but not once the player has worked on them. */
export interface AutomaticClips {
  /**
   * A text that changes when the player titles, marks, captions, edits or uploads the clip; undefined once it is gone.
   */
  playersWorkOn(clip: ClipFile): string | undefined
  removeClip(clip: ClipFile): Promise<void>
}

export function createAutomaticClips(
  core: Pick<LibraryCore, 'clips' | 'cloud' | 'index' | 'ledger' | 'locks' | 'manifests'>,
  deleteClip: (id: string) => Promise<boolean>,
): AutomaticClips {
  const { clips, cloud, index, ledger, locks, manifests } = core
  return {
    playersWorkOn({ path }) {
      const clip = clips.findByPath(path)
      if (!clip) return undefined
      const { title, gamePicked, markers, original } = index.read(path) ?? {}
      // That there is an original doesn't mean that the player has edited the clip: drawing in the camera makes one,
      // too.
      const { window, audioStripped, micGainDelta, pixelsEdited } = original ?? {}
      const isInCloud = !cloud.isImported(clip.id) && (cloud.isSending(clip.id) || ledger.linkOf(path) !== undefined)
      const { captions } = manifests.read(path) ?? {}
      const edits = [window, audioStripped, micGainDelta, pixelsEdited]
      return JSON.stringify([title, gamePicked, markers, captions?.length ? captions : undefined, edits, isInCloud])
    },
    async removeClip({ path }) {
      const clip = clips.findByPath(path)
      if (!clip) console.log('[auto-capture] evicted clip is no longer in the library')
      else if (locks.isHeld(clip.id)) console.log('[auto-capture] a clip stays, for it is being edited')
      else if (!(await deleteClip(clip.id))) throw new Error(`${basename(path)} could not be deleted`)
    },
  }
}
