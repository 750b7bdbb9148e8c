import type { Handlers } from '../../../shared/bridge/define.ts'
import type { facecam } from '../../../shared/bridge/facecam.ts'
import type { ClipManifest } from '../../../shared/records/clip-manifest.ts'
import { createFacecamBurns, type FacecamBurnsOptions } from '../../media/camera/facecam-burns.ts'
import { text } from '../page-values.ts'
import type { CameraBurns } from './camera-burns.ts'
import type { ClipWork } from './clip-work.ts'

/** Draws the camera into the library's clips: when the player asks for it, and after a capture. */
export interface ClipCameras {
  readonly handlers: Handlers<typeof facecam>
  /** To be called once a new clip is listed. True when the clip shows the camera now. */
  burnAfterCapture(manifest: ClipManifest, clipPath: string): Promise<boolean>
}

/** The part of the clip library that cameras are drawn with. */
type Library = ClipWork &
  Pick<CameraBurns, 'replaceClipWithCameraBurn' | 'replaceClipForGood'> &
  Pick<FacecamBurnsOptions, 'cameraFreeTake'> & { cameraTracks: FacecamBurnsOptions['tracks'] }

interface Choices extends Pick<FacecamBurnsOptions, 'ffmpegPath' | 'layout' | 'borderPicturePath'> {
  /** Whether new clips keep their camera's recording, so that it can be taken out again. */
  keepsSeparateTrack(): boolean
}

export function createClipCameras(library: Library, choices: Choices): ClipCameras {
  const { cameraFreeTake, cameraTracks, readManifest, replaceClipWithCameraBurn, replaceClipForGood } = library
  const burns = createFacecamBurns({ ...choices, tracks: cameraTracks, readManifest, cameraFreeTake })

  return {
    handlers: {
      async burn(wanted) {
        const clip = library.findClip(text(wanted?.clipId))
        if (!clip) return { ok: false, reason: 'no-clip' }
        return library.workOnClip(clip, 'facecam', (signal) =>
          burns.burnFacecamIntoClip(clip.filePath, replaceClipWithCameraBurn, signal),
        )
      },
    },
    async burnAfterCapture(manifest, clipPath) {
      const clip = library.findClipAt(clipPath)
      if (!clip || !manifest.tracks.facecam) return false
      const place = choices.keepsSeparateTrack() ? replaceClipWithCameraBurn : replaceClipForGood
      try {
        return await library.workOnClip(clip, 'facecam', (signal) =>
          burns.maybeBurnFacecam(manifest, clipPath, place, signal),
        )
      } catch (error) {
        console.warn('[facecam] the burn after capture failed', error)
        return false
      }
    },
  }
}
