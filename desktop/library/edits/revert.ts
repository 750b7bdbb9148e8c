import { patched } from '../../../shared/defined.ts'
import type { ClipManifest } from '../../../shared/records/clip-manifest.ts'
import type { ClipEdit } from '../../../shared/records/library.ts'
import { isOwn, type LibraryCore } from '../library-core.ts'
import { shiftCaptions } from '../../media/captions/caption-cues.ts'
import { refused, type ClipFacts, type ClipRewrites } from '../rewrites/clip-rewrites.ts'
import type { KeptOriginals } from '../rewrites/kept-originals.ts'

/** Taking the camera out must not cost the captions made meanwhile: they move back to where the original has them. */
function revertedManifest({ manifest, original, parked }: ClipFacts): ClipManifest | undefined {
  if (!parked || !manifest) return parked ?? manifest
  if (!original?.cameraFree || manifest.captions.length === 0 || parked.captions.length > 0) return parked
  return patched(parked, {
    captions: shiftCaptions(manifest.captions, original.window?.startSec ?? 0),
    ...(manifest.captionStyle && { captionStyle: manifest.captionStyle }),
  })
}

/** Gives a clip back as it was before its first edit, byte for byte. */
export function createRevert(
  core: Pick<LibraryCore, 'access' | 'clips' | 'locks'>,
  originals: KeptOriginals,
  rewrites: ClipRewrites,
) {
  return async function revertClip(id: string): Promise<ClipEdit> {
    const clip = core.clips.find(id)
    if (!clip) return refused('clip not found')
    if (!isOwn(clip) || !(await core.access.isAllowed(clip.filePath))) return refused('file unavailable')
    if (core.locks.isHeld(id)) return refused('trim already in progress')
    const original = originals.of(clip)
    if (!original) return refused('no original saved')

    const edit = await rewrites.rewrite(clip, {
      make: async () => original.file,
      keep: 'nothing',
      change: (facts) => ({
        markers: facts.original?.markers ?? [],
        manifest: revertedManifest(facts),
        muted: facts.original?.audioStripped ? false : undefined,
      }),
      failure: 'could not restore the original',
    })
    return !edit.ok && edit.message === 'could not replace original' ? refused('could not restore the original') : edit
  }
}
