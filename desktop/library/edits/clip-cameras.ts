import type { Handlers } from '../../../shared/bridge/define.ts'
import type { facecam } from '../../../shared/bridge/facecam.ts'
import type { ClipManifest } from '../../../shared/records/clip-manifest.ts'
import type { LibraryClip } from '../../../shared/records/library.ts'
import { createFacecamBurns, type FacecamBurnsOptions } from '../../media/facecam/facecam-burns.ts'
import type { ClipLibrary } from '../clip-library.ts'
import { text } from '../page-values.ts'

/** Draws the camera into the library's clips: when the player asks for it, and after a capture. */
export interface ClipCameras {
  readonly handlers: Handlers<typeof facecam>
  /** To be called once a new clip is listed. True when the clip shows the camera now. */
  burnAfterCapture(manifest: ClipManifest, clipPath: string): Promise<boolean>
}

type ClipFile = Pick<LibraryClip, 'id' | 'filePath'>

interface Choices extends Pick<FacecamBurnsOptions, 'layout' | 'borderPicturePath'> {
  /** Whether new clips keep their camera's recording, so that it can be taken out again. */
  keepsSeparateTrack(): boolean
}

export function createClipCameras(library: ClipLibrary, choices: Choices): ClipCameras {
  const { processing, replaceClipWithCameraBurn, replaceClipForGood } = library
  const { clips, cameraTracks, ffmpegPath, locks, manifests } = library.core

  const burns = createFacecamBurns({
    ...choices,
    ffmpegPath,
    tracks: cameraTracks,
    readManifest: manifests.read,
    cameraFreeTake: library.cameraFreeTake,
  })

  /** Shows the clip as busy, and ends with it. */
  const draw = <T>({ id, filePath }: ClipFile, task: (signal: AbortSignal) => Promise<T>) =>
    processing.run('facecam', { filePath }, () => locks.read(id, task))

  return {
    handlers: {
      async burn(wanted) {
        const clip = clips.find(text(wanted?.clipId))
        if (!clip) return { ok: false, reason: 'no-clip' }
        return draw(clip, (signal) => burns.burnFacecamIntoClip(clip.filePath, replaceClipWithCameraBurn, signal))
      },
    },
    async burnAfterCapture(manifest, clipPath) {
      const clip = clips.findByPath(clipPath)
      if (!clip || !manifest.tracks.facecam) return false
      const place = choices.keepsSeparateTrack() ? replaceClipWithCameraBurn : replaceClipForGood
      try {
        return await draw(clip, (signal) => burns.maybeBurnFacecam(manifest, clipPath, place, signal))
      } catch (error) {
        console.warn('[facecam] the burn after capture failed', error)
        return false
      }
    },
  }
}
