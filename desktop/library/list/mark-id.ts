import { basename } from 'node:path'
import type { LibraryClip } from '../../../shared/records/library.ts'
import { isOwn, type LibrarySettings } from '../library-core.ts'

/**
 * The key under which the settings store marks of a clip that isn't in the index. For another program's file it is made
 * of name and size, so that the clip stays hidden or muted when its folder moves.
 */
export const markId = ({ id, vod, filePath, fileSize }: LibraryClip): string =>
  vod ? id : `${basename(filePath)}:${fileSize}`

/** Older versions used the clips' ids as keys, which change when a folder moves. */
export async function takeOverMarkIds(found: readonly LibraryClip[], settings: LibrarySettings): Promise<void> {
  const { hiddenClipIds = [], mutedClipIds = [], importedClipTitles = {} } = settings.read()
  const stored = new Set([...hiddenClipIds, ...mutedClipIds, ...Object.keys(importedClipTitles)])
  const marks = new Map(
    found.flatMap((clip) => (stored.has(clip.id) && !isOwn(clip) && !clip.vod ? [[clip.id, markId(clip)]] : [])),
  )
  if (marks.size === 0) return
  const markOf = (id: string) => marks.get(id) ?? id
  await settings.update((now) => ({
    hiddenClipIds: now.hiddenClipIds?.map(markOf),
    mutedClipIds: now.mutedClipIds?.map(markOf),
    importedClipTitles: Object.fromEntries(
      Object.entries(now.importedClipTitles ?? {}).map(([id, title]) => [markOf(id), title]),
    ),
  }))
}
