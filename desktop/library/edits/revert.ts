/*
 * Puts a clip back to its kept original by checking that this is possible, then passing the
 * original's file and the facts derived from it through the same rewrite step that edits use.
 */
import type { ClipEdit } from '../../../shared/records/library.ts'
import { isOwn, type LibraryCore } from '../library-core.ts'
import { readDuration } from '../../media/clips/video-duration.ts'
import { refused, type ClipRewrites } from '../rewrites/clip-rewrites.ts'
import type { KeptOriginals } from '../rewrites/kept-originals.ts'
import { manifestOfOriginal, markersOfOriginal } from './back-in-original.ts'

/** Gives a clip's file back as it was before its first edit, with all that the player has written about it since. */
export function createRevert(
  core: Pick<LibraryCore, 'access' | 'clips' | 'locks'>,
  originals: KeptOriginals,
  rewrites: ClipRewrites,
) {
  return async function revertClip(id: string): Promise<ClipEdit> {
    const clip = core.clips.find(id)
    if (!clip) return refused('clip not found')
    if (!isOwn(clip) || !(await core.access.isAllowed(clip.filePath))) return refused('file unavailable')
    // Asked after the await above, so a lock taken while access was being checked is still
    // noticed.
    if (core.locks.isHeld(id)) return refused('trim already in progress')
    const original = originals.of(clip)
    if (!original) return refused('no original saved')

    // Measured before the rewrite, because `make` hands over the original itself and not a copy,
    // and `change` needs the length for the manifest.
    const originalSec = await readDuration(original.file)
    const edit = await rewrites.rewrite(clip, {
      make: async () => original.file,
      keep: 'nothing',
      // With `audioStripped` or `cutUnknown` set, `muted` becomes false; otherwise it is
      // undefined.
      change: (facts) => ({
        markers: markersOfOriginal(facts),
        manifest: manifestOfOriginal(facts, originalSec),
        muted: facts.original?.audioStripped || facts.original?.cutUnknown ? false : undefined,
      }),
      failure: 'could not restore the original',
    })
    // Matches the exact message text, so rewording it in the rewrite step would let that message
    // through unchanged.
    return !edit.ok && edit.message === 'could not replace original' ? refused('could not restore the original') : edit
  }
}
