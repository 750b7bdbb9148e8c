/*
 * Connects the camera burns with the clip library, which supplies the records, the job runner and
 * the step that puts a finished film in place. A burn on request and one after a capture both run
 * as a facecam job on the clip's path, but only the second hides its failures from the caller.
 */
import type { Handlers } from '../../shared/bridge/define.ts'
import type { facecam } from '../../shared/bridge/facecam.ts'
import { patched } from '../../shared/defined.ts'
import type { ClipManifest } from '../../shared/records/clip-manifest.ts'
import { createFacecamBurns, type FacecamBurnsOptions } from '../media/facecam/facecam-burns.ts'
import type { ClipLibrary } from './clip-library.ts'
import { text } from './page-values.ts'

/** Draws the camera into the library's clips: when the player asks for it, and after a capture. */
export interface ClipCameras {
  readonly handlers: Handlers<typeof facecam>
  /** To be called once a new clip is listed. True when the clip shows the camera now. */
  burnAfterCapture(manifest: ClipManifest, clipPath: string): Promise<boolean>
}

type Choices = Pick<FacecamBurnsOptions, 'layout' | 'keepsSeparateTrack' | 'borderPicturePath'>

export function createClipCameras(library: ClipLibrary, choices: Choices): ClipCameras {
  const { processing, replaceClipWithCameraBurn: place } = library
  const { clips, cameraTracks, ffmpegPath, manifests } = library.core

  const burns = createFacecamBurns({
    ...choices,
    ffmpegPath,
    tracks: cameraTracks,
    readManifest: manifests.read,
    // Drops the facecam entry alone, so the other tracks named in the manifest stay known.
    async forgetTrack(clipPath) {
      const tracks = manifests.read(clipPath)?.tracks
      if (tracks) await manifests.patch(clipPath, { tracks: patched(tracks, { facecam: undefined }) })
    },
    cameraFreeTake: library.cameraFreeTake,
  })

  return {
    handlers: {
      async burn(wanted) {
        // The id comes from the page and is read as text first; an unknown one ends in no-clip.
        const clip = clips.find(text(wanted?.clipId))
        if (!clip) return { ok: false, reason: 'no-clip' }
        const { filePath } = clip
        return processing.run('facecam', { filePath }, () => burns.burnFacecamIntoClip(filePath, place))
      },
    },
    async burnAfterCapture(manifest, clipPath) {
      // Without a separate camera track there is nothing to draw, so no job is started.
      if (!manifest.tracks.facecam) return false
      // The clip is marked as rewritten before others are told that it was written.
      const rewritten = async () => {
        await library.markRewritten(clipPath)
        await library.onClipWritten()
      }
      try {
        return await processing.run('facecam', { filePath: clipPath }, () =>
          burns.maybeBurnFacecam(manifest, clipPath, { place, rewritten }),
        )
      } catch (error) {
        // The capture itself is already saved, so a failed burn is logged and reported as false.
        console.warn('[facecam] the burn after capture failed', error)
        return false
      }
    },
  }
}
