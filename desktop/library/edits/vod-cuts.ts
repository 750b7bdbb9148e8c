import { rm } from 'node:fs/promises'
import { isValidRegion } from '../../../shared/camera-geometry.ts'
import { clampTitle, vodCutTitle } from '../../../shared/moments.ts'
import type { ClipMarker, LibraryClip, TrimSection } from '../../../shared/records/library.ts'
import type { FrameRegion } from '../../../shared/records/vod.ts'
import { dominantGame, dominantRegion, vodFiles, vodOffsetToWallMs } from '../../../shared/vod-timeline.ts'
import { readMp4Duration } from '../../media/clips/mp4-boxes.ts'
import type { RecordedFile } from '../../media/clips/filmstrip.ts'
import { cropFrameCamera } from '../../media/camera/camera-track.ts'
import type { LibraryCore } from '../library-core.ts'
import { VOD_SOURCE, vodClipId, vodFilesLeft, vodTitle, type StreamVods } from '../sources/vod-clips.ts'

/** What is known of a stretch of a stream, and becomes the new clip's own. */
export interface VodCut {
  /** The account that was signed in when the stream was recorded. */
  owner?: string | undefined
  title: string
  game?: string | undefined
  markers: ClipMarker[]
  /** Where the camera sits in the picture. */
  facecam?: FrameRegion | undefined
  /** ISO time. */
  capturedAt?: string | undefined
}

export interface VodPiece extends TrimSection {
  input: string
  /** Where in the recording its file begins. */
  fromSec: number
}

export interface VodCuts {
  /**
   * Describes a new clip that was cut out of a stream's recording. `cut` is what the file really has, which may be a
   * little more than `wanted`. Undefined for clips that aren't such a recording.
   */
  of(clip: LibraryClip, wanted: readonly TrimSection[], cut: readonly TrimSection[]): VodCut | undefined
  /** Of a recording in several files, those that are left. */
  filesOf(clip: LibraryClip): RecordedFile[] | undefined
  /** Where the ranges lie in the recording's files: one range may run on from one file into the next. */
  pieces(clip: LibraryClip, ranges: readonly TrimSection[]): VodPiece[]
  /** Stores the new clip's manifest, with the camera cut out of its frames. */
  describe(path: string, cut: VodCut): Promise<void>
}

/** Less than a frame cannot be cut. */
const SHORTEST_PIECE_SEC = 0.05

export function createVodCuts(
  { cameraTracks, ffmpegPath, manifests, now }: Pick<LibraryCore, 'cameraTracks' | 'ffmpegPath' | 'manifests' | 'now'>,
  vods: StreamVods,
  locale?: string,
): VodCuts {
  async function attachFacecam(path: string, region: FrameRegion, durationSec: number) {
    const ffmpeg = ffmpegPath()
    const tracks = manifests.read(path)?.tracks
    if (!ffmpeg || !tracks || !isValidRegion(region) || !(durationSec > 0)) return
    const file = cameraTracks.pathFor(path)
    try {
      await cropFrameCamera(ffmpeg, { input: path, output: file, region, durationSec })
      await manifests.patch(path, { tracks: { ...tracks, facecam: { file, offsetSec: 0, fromFrame: true } } })
    } catch (error) {
      console.warn('[media] could not crop the camera out of a VOD cut', error)
      await rm(file, { force: true })
    }
  }

  const vodOf = (clip: LibraryClip) =>
    clip.sourceId === VOD_SOURCE ? vods.list().find((vod) => vodClipId(vod) === clip.id) : undefined

  const allFilesOf = (clip: LibraryClip) => vodFiles(vodOf(clip)?.segments ?? [])

  return {
    filesOf(clip) {
      const vod = vodOf(clip)
      return vod && vod.segments.length > 1 ? vodFilesLeft(vod) : undefined
    },
    pieces(clip, ranges) {
      const files = allFilesOf(clip)
      // The import may have replaced the recording's file since the clip was listed.
      if (files.length < 2)
        return ranges.map((range) => ({ ...range, input: files[0]?.path ?? clip.filePath, fromSec: 0 }))
      return ranges.flatMap(({ startSec, endSec }) =>
        files
          .map(({ path, fromSec, untilSec }) => ({
            input: path,
            fromSec,
            startSec: Math.max(startSec, fromSec) - fromSec,
            endSec: Math.min(endSec, untilSec) - fromSec,
          }))
          .filter((piece) => piece.endSec - piece.startSec > SHORTEST_PIECE_SEC),
      )
    },
    of(clip, ranges, cut) {
      const vod = vodOf(clip)
      if (!vod) return undefined
      const startSec = ranges[0]?.startSec ?? 0
      const markers = vods.cutMarkers(vod, cut)
      const game = dominantGame(vods.gameSpans(vod), ranges) ?? undefined
      const startedMs = vodOffsetToWallMs(vod.segments, startSec * 1000)
      return {
        owner: vod.accountKey,
        title: clampTitle(vodCutTitle(vodTitle(vod, locale), startSec, game, markers)),
        game,
        markers,
        facecam: dominantRegion(vod.facecam ?? [], ranges) ?? undefined,
        capturedAt: startedMs === undefined ? undefined : new Date(startedMs).toISOString(),
      }
    },
    async describe(path, { capturedAt = new Date(now()).toISOString(), game, facecam }) {
      const durationSec = (await readMp4Duration(path)) ?? 0
      const manifest = await manifests.seed(path, { capturedAt, durationSec })
      if (!manifest) {
        console.warn('[media] a VOD cut copy got no capture record')
        return
      }
      await manifests.patch(path, {
        tracks: { ...manifest.tracks, voiceInMix: true },
        ...(game && { game: { ...manifest.game, name: game } }),
      })
      if (facecam) await attachFacecam(path, facecam, durationSec)
    },
  }
}
