import type { Patch } from '../../../shared/defined.ts'
import type { LibraryClip } from '../../../shared/records/library.ts'
import type { ClipEntry, ClipIndex } from '../list/clip-index.ts'

/** What the list says of a rendered version of a clip. */
export function versionEntry(index: Pick<ClipIndex, 'read'>, clip: LibraryClip): Patch<ClipEntry> {
  const known = index.read(clip.filePath) ?? {}
  const { owner, game, program, gamePicked, title, markers, capturedAt = clip.capturedAt, muted = clip.muted } = known
  return { owner, game, program, gamePicked, title, capturedAt, markers, muted }
}
