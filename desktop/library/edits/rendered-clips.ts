import { rm } from 'node:fs/promises'
import type { LibraryClip } from '../../../shared/records/library.ts'
import { moveFile } from '../../files/move-file.ts'
import { workFileOf } from '../../files/video-names.ts'
import type { CameraFreeTake } from '../../media/camera/camera-free-take.ts'
import { isAudibleDelta } from '../../media/sound/mic-remix.ts'
import type { JobControls } from '../../media/tool/run-ffmpeg.ts'
import { isOwn, type LibraryCore } from '../library-core.ts'
import type { KeptOriginals } from '../rewrites/kept-originals.ts'
import { returnSound } from './return-sound.ts'

/** What the services that draw captions, cameras and styles into clips need to know and to tell. */
export interface RenderedClips {
  /** The clean picture of a clip whose captions are drawn in; it may then be played. */
  captionOriginalFor(clip: LibraryClip): string | undefined
  /** The clip as it was before the camera was drawn over it. */
  cameraFreeTake(clipPath: string): CameraFreeTake | undefined
  originalMicGainDelta(clip: Pick<LibraryClip, 'filePath'>): number | undefined
  /**
   * Writes a muted clip's file, or a silent version of it, once more with the clip's sound: as the version's original,
   * that brings the sound back when the player unmutes the version. Nothing when the clip's own file has its sound.
   */
  withSoundOf(
    clip: LibraryClip,
    silentFile: string,
    options?: JobControls & { output?: string },
  ): Promise<string | undefined>
  /** Makes a clean file the original of a rendered clip; the file moves. `audioStripped`: it alone has the sound. */
  adoptOriginal(clipPath: string, cleanFile: string, audioStripped?: boolean): Promise<boolean>
}

export function createRenderedClips(
  core: Pick<LibraryCore, 'access' | 'ffmpegPath' | 'index' | 'manifests' | 'now'>,
  originals: KeptOriginals,
): RenderedClips {
  const { access, index, manifests } = core

  return {
    captionOriginalFor(clip) {
      const original = originals.of(clip)
      const isWhole = original && !original.record.window && !original.record.cutUnknown
      if (!isOwn(clip) || !isWhole || !manifests.read(clip.filePath)?.captionsBurnedIn) return undefined
      access.allowOriginal(original.file)
      return original.file
    },
    cameraFreeTake(filePath) {
      const original = originals.cameraFreeOf({ filePath })
      if (!original) return undefined
      const { window, audioStripped, cameraLayout: layout, micGainDelta } = original.record
      return { file: original.file, window, audioStripped, layout, micGainDelta }
    },
    originalMicGainDelta(clip) {
      const delta = index.read(clip.filePath)?.original?.micGainDelta
      return isAudibleDelta(delta) ? delta : undefined
    },
    async withSoundOf(clip, silentFile, { output = workFileOf(silentFile, '.sound'), ...controls } = {}) {
      const original = isOwn(clip) ? originals.of(clip) : undefined
      if (!original?.record.audioStripped) return undefined
      const ffmpeg = core.ffmpegPath()
      if (!ffmpeg) throw new Error('ffmpeg unavailable')
      const micMixGain = manifests.read(clip.filePath)?.tracks.micMixGain
      try {
        await returnSound(ffmpeg, original, { picture: silentFile, output, micMixGain }, controls)
        return output
      } catch (error) {
        await rm(output, { force: true })
        throw error
      }
    },
    async adoptOriginal(clipPath, cleanFile, audioStripped) {
      try {
        await moveFile(cleanFile, originals.pathFor(clipPath))
      } catch (error) {
        console.warn('[media] could not keep the untouched original', error)
        await rm(cleanFile, { force: true })
        return false
      }
      await manifests.park(clipPath, manifests.read(clipPath))
      const savedAt = new Date(core.now()).toISOString()
      return index.patch(clipPath, { original: { savedAt, ...(audioStripped && { audioStripped }) } })
    },
  }
}
