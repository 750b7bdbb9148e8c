import { join } from 'node:path'
import { patched } from '../../../shared/defined.ts'
import type { LibraryCore } from '../library-core.ts'
import { ownClipId } from '../sources/own-clips.ts'

/**
 * In older versions, the settings stored which own clips are muted or hidden, by ids that change when the clips folder
 * moves. This copies those marks into the clip index, and only then deletes them from the settings, so that it may be
 * interrupted and run again.
 */
export const createTakeOverMarks =
  ({ folders, index, settings }: Pick<LibraryCore, 'folders' | 'index' | 'settings'>) =>
  async (): Promise<void> => {
    const { hiddenClipIds, mutedClipIds } = settings.read()
    const [hidden, muted] = [new Set(hiddenClipIds), new Set(mutedClipIds)]
    if (hidden.size + muted.size === 0) return
    const found = new Map(
      Object.entries(index.entries())
        .map(([name, { movedFrom = name }]) => [name, ownClipId(join(folders.clips, movedFrom))] as const)
        .filter(([, id]) => hidden.has(id) || muted.has(id)),
    )
    if (found.size === 0) return
    const isKept = await index.update((now) => {
      const marked = [...found].map(([name, id]) => {
        const marks = {
          ...(hidden.has(id) && { hidden: true as const }),
          ...(muted.has(id) && { muted: true as const }),
        }
        return [name, patched(now[name] ?? {}, marks)] as const
      })
      return { ...now, ...Object.fromEntries(marked) }
    })
    if (!isKept) return
    const taken = new Set(found.values())
    const left = (ids: readonly string[] = []) => ids.filter((id) => !taken.has(id))
    await settings.update((now) => ({ hiddenClipIds: left(now.hiddenClipIds), mutedClipIds: left(now.mutedClipIds) }))
  }
