import { isOwn, type LibraryCore } from '../library-core.ts'

/**
 * Which clips the player has muted or hidden. Own clips have it in their entries, which go where the clips go; those of
 * other programs have no entry, and stand in the settings.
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
  function pathOfOwn(id: string) {
    const clip = clips.find(id)
    return clip && isOwn(clip) ? clip.filePath : undefined
  }

  return {
    async setMuted(id, muted) {
      const path = pathOfOwn(id)
      if (path) await index.patch(path, { muted: muted || undefined })
      else
        await settings.update(({ mutedClipIds }) => ({
          mutedClipIds: [...without(id, mutedClipIds), ...(muted ? [id] : [])],
        }))
      clips.update(id, { muted })
    },
    async hide(id) {
      const path = pathOfOwn(id)
      if (path) await index.patch(path, { hidden: true })
      else await settings.update(({ hiddenClipIds }) => ({ hiddenClipIds: [...without(id, hiddenClipIds), id] }))
      clips.update(id, { hidden: true })
    },
  }
}
