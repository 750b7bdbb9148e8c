import { basename } from 'node:path'
import type { LibraryClip } from '../../../shared/records/library.ts'
import { isOwn, type LibrarySettings } from '../library-core.ts'

/**
 * By what the settings know a clip that has no entry in the index. A file of another program goes by its name and size,
 * so that it stays hidden, muted and named wherever its folder moves.
 */
export const markId = ({ id, vod, filePath, fileSize }: LibraryClip): string =>
  vod ? id : `${basename(filePath)}:${fileSize}`

/** These clips once went by their ids, which hold only while they stay where they are. */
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
