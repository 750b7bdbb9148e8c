/*
 * Builds a rendered version's list entry from its source clip's entry, with the clip itself
 * filling in capture time and muting.
 */
import type { Patch } from '../../../shared/defined.ts'
import type { LibraryClip } from '../../../shared/records/library.ts'
import type { ClipEntry, ClipIndex } from '../list/clip-index.ts'

/** What the list says of a rendered version of a clip. */
export function versionEntry(index: Pick<ClipIndex, 'read'>, clip: LibraryClip): Patch<ClipEntry> {
  const { owner, game, program, gamePicked, title, markers, capturedAt, muted } = index.read(clip.filePath) ?? {}
  // A listed `muted: false` wins over `clip.muted`; with nothing listed, an unmuted clip gives
  // undefined, not false.
  return {
    owner,
    game,
    program,
    gamePicked,
    title,
    markers,
    capturedAt: capturedAt ?? clip.capturedAt,
    muted: muted ?? (clip.muted || undefined),
  }
}
