import { isOwn, type LibraryCore } from '../library-core.ts'
import { markId } from '../list/mark-id.ts'

/**
 * Which clips the player has muted or hidden. For own clips, the clip index stores it; clips of other programs aren't
 * in that index, and the settings store it.
 */
export interface ClipMarks {
  setMuted(id: string, muted: boolean): Promise<void>
  hide(id: string): Promise<void>
}

const without = (id: string, ids: readonly string[] = []) => ids.filter((each) => each !== id)

export function createClipMarks({
  clips,
  index,
  settings,
}: Pick<LibraryCore, 'clips' | 'index' | 'settings'>): ClipMarks {
  return {
    async setMuted(id, muted) {
      const clip = clips.find(id)
      if (!clip) return
      const mark = markId(clip)
      if (isOwn(clip)) await index.patch(clip.filePath, { muted: muted || undefined })
      else
        await settings.update(({ mutedClipIds }) => ({
          mutedClipIds: [...without(mark, mutedClipIds), ...(muted ? [mark] : [])],
        }))
      const isStored = isOwn(clip) ? index.read(clip.filePath)?.muted : settings.read().mutedClipIds?.includes(mark)
      clips.update(id, { muted: isStored === true }) // a full disk may have kept it as it was
    },
    async hide(id) {
      const clip = clips.find(id)
      if (!clip) return
      const mark = markId(clip)
      if (isOwn(clip)) await index.patch(clip.filePath, { hidden: true })
      else await settings.update(({ hiddenClipIds }) => ({ hiddenClipIds: [...without(mark, hiddenClipIds), mark] }))
      clips.update(id, { hidden: true })
    },
  }
}
