import type { LibraryClip } from '../../../shared/records/library.ts'
import { isOwn, type LibraryCore } from '../library-core.ts'
import { markId } from '../list/mark-id.ts'

/**
 * Which clips the player has muted or hidden. For own clips, the clip index stores it; clips of other programs aren't
 * in that index, and the settings store it.
 */
export interface ClipMarks {
  setMuted(id: string, muted: boolean): Promise<void>
  /** False when the clip stays listed, because that could not be stored. */
  hide(id: string): Promise<boolean>
}

/** Which setting stores a mark of other programs' clips. */
const SETTINGS = { muted: 'mutedClipIds', hidden: 'hiddenClipIds' } as const

export function createClipMarks({
  clips,
  index,
  settings,
}: Pick<LibraryCore, 'clips' | 'index' | 'settings'>): ClipMarks {
  /** Answers whether the clip has the mark now: a full disk may have kept it as it was. */
  async function setMark(clip: LibraryClip, mark: keyof typeof SETTINGS, isWanted: boolean): Promise<boolean> {
    if (isOwn(clip)) {
      await index.patch(clip.filePath, { [mark]: isWanted || undefined })
      return index.read(clip.filePath)?.[mark] === true
    }
    const [list, id] = [SETTINGS[mark], markId(clip)]
    await settings.update(({ [list]: ids = [] }) => ({
      [list]: [...ids.filter((each) => each !== id), ...(isWanted ? [id] : [])],
    }))
    return settings.read()[list]?.includes(id) === true
  }

  return {
    async setMuted(id, isWanted) {
      const clip = clips.find(id)
      if (clip) clips.update(id, { muted: await setMark(clip, 'muted', isWanted) })
    },
    async hide(id) {
      const clip = clips.find(id)
      const hidden = clip !== undefined && (await setMark(clip, 'hidden', true))
      if (hidden) clips.update(id, { hidden })
      return hidden
    },
  }
}
