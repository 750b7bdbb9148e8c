import { constants } from 'node:fs'
import { copyFile, rm, stat } from 'node:fs/promises'
import { basename, extname, join } from 'node:path'
import { defined } from '../../../shared/defined.ts'
import type { MomentCategory, MomentContext } from '../../../shared/moments.ts'
import type { ClipManifest } from '../../../shared/records/clip-manifest.ts'
import { cutClip } from '../../media/clips/clip-jobs.ts'
import { argList, decimal } from '../../media/tool/arg-list.ts'
import { runJob } from '../../media/tool/run-ffmpeg.ts'
import type { ExportLibrary } from './export-library.ts'
import type { ExportSubclip } from './export-timeline.ts'
import { exportMomentLabel } from './marker-names.ts'
import type { MediaFacts } from './media-facts.ts'
import { readVideoTrackIndex, type VideoTrackIndex } from './video-track.ts'

/** A file to cut from: a clip's own, or one of a recording's. */
export interface SubclipSource {
  clipId: string
  filePath: string
  title: string
  /** ISO time. */
  capturedAt: string
  durationSec?: number | undefined
  muted: boolean
  manifest?: ClipManifest | undefined
}

export interface PlannedMoment {
  /** In the source. */
  atSec: number
  category: MomentCategory
  label?: string
  score?: number
  context?: MomentContext
  /** A marker name that is ready to use. */
  name?: string
}

export interface SubclipPlan {
  source: SubclipSource
  /** Its place in the export, from 1. */
  rank: number
  /** The new file's name without its ending. */
  fileStem: string
  startSec: number
  endSec?: number | undefined
  /** Takes the file as it is. */
  whole?: boolean
  moments: readonly PlannedMoment[]
  /** The best of its moments. */
  headline?: PlannedMoment | undefined
}

export interface CutOptions {
  folder: string
  ffmpegPath: string
  mediaFacts: (path: string) => Promise<MediaFacts>
  readClip: ExportLibrary['readClip']
  /** Ends the whole export. */
  signal: AbortSignal
  onProgress: (done: number, total: number) => void
}

/** Its length is that of the picture: the sound may be slightly longer, and editors would show black there. */
interface CutFile extends Pick<ExportSubclip, 'cut' | 'filePath' | 'durationSec'> {
  /** Where in the source it begins. */
  startSec: number
  /** Where in the file its first picture stands: sound may come before. */
  videoStartSec: number
}

/**
 * The media tool seeks to the last keyframe before a time. Given a keyframe's exact time, it may take the one before,
 * so this is added.
 */
const PAST_KEYFRAME_SEC = 0.3
/** If keyframes are closer together, it could take the next one. */
const MIN_KEYFRAME_GAP_SEC = 2 * PAST_KEYFRAME_SEC
/** A copy without encoding loses everything before its first keyframe. Not more than this may be lost. */
const MOST_LATE_SEC = 0.05
const COPY_TOLERANCE_SEC = 0.3
const ROUNDING_SEC = 0.000001
const VIDEO_ENDING = /^\.(?:mp4|mov|m4v|mkv|webm)$/
const WITH_INDEX_IN_FRONT = /\.(?:mp4|mov|m4v)$/

const copyTimeoutMs = (durationSec: number) => 60_000 + 1000 * Math.ceil(Math.max(0, durationSec))

function outputOf({ source, fileStem }: SubclipPlan, folder: string) {
  const ending = extname(source.filePath).toLowerCase()
  return join(folder, fileStem + (VIDEO_ENDING.test(ending) ? ending : '.mp4'))
}

async function removingFailed<T>(output: string, write: () => Promise<T>): Promise<T> {
  try {
    return await write()
  } catch (error) {
    await rm(output, { force: true, maxRetries: 3, retryDelay: 200 }).catch(() => undefined) // the first failure counts
    throw error
  }
}

/** The keyframe at which a copy begins. Undefined when the media tool couldn't find it reliably. */
function copyStartKeyframe({ keyframes }: VideoTrackIndex, startSec: number): number | undefined {
  const index = Math.max(
    0,
    keyframes.findLastIndex((sec) => sec <= startSec + ROUNDING_SEC),
  )
  const [keyframe = Infinity, next = Infinity] = keyframes.slice(index, index + 2)
  return keyframe - startSec < MOST_LATE_SEC && next - keyframe >= MIN_KEYFRAME_GAP_SEC ? keyframe : undefined
}

/** Cuts without encoding, from a keyframe on. Undefined when the result isn't what was wanted. */
async function cutByStreamCopy(
  plan: SubclipPlan,
  track: VideoTrackIndex,
  keyframeSec: number,
  endSec: number | undefined,
  { folder, ffmpegPath, signal }: CutOptions,
): Promise<CutFile | undefined> {
  const filePath = outputOf(plan, folder)
  const expectedSec = Math.min(endSec ?? Infinity, track.endSec) - keyframeSec
  const seek = keyframeSec === track.keyframes[0] ? [] : argList`-ss ${(keyframeSec + PAST_KEYFRAME_SEC).toFixed(3)}`
  const args = [
    ...argList`-y -copyts`,
    ...seek,
    ...(endSec === undefined ? [] : argList`-to ${track.readUntil(endSec).toFixed(3)}`),
    ...argList`-i ${plan.source.filePath} -map 0:v:0`,
    ...(plan.source.muted ? ['-an'] : argList`-map 0:a?`),
    // Time counts from the first picture: editors show black for whatever comes before it.
    ...argList`-c copy -avoid_negative_ts disabled -output_ts_offset ${decimal(-keyframeSec, 6)}`,
    ...(WITH_INDEX_IN_FRONT.test(filePath) ? argList`-movflags +faststart` : []),
    filePath,
  ]
  const job = { args, timeoutMs: copyTimeoutMs(expectedSec), label: 'export-copy' }
  await removingFailed(filePath, () => runJob(ffmpegPath, job, { signal }))

  const copied = await readVideoTrackIndex(filePath)
  const videoStartSec = copied?.keyframes[0] ?? 0
  const gotSec = copied && copied.endSec - videoStartSec
  if (!copied || gotSec === undefined || Math.abs(gotSec - expectedSec) > COPY_TOLERANCE_SEC) {
    const file = basename(filePath)
    console.warn('[export] a stream copy did not open on its keyframe', { file, keyframeSec, expectedSec, gotSec })
    await rm(filePath, { force: true })
    return undefined
  }
  return { filePath, cut: 'stream-copy', startSec: keyframeSec, durationSec: copied.endSec, videoStartSec }
}

async function reencode(
  { source, fileStem, startSec }: SubclipPlan,
  endSec: number,
  { folder, ffmpegPath, signal }: CutOptions,
): Promise<CutFile> {
  const filePath = join(folder, `${fileStem}.mp4`)
  const sound = source.muted ? 'none' : 'encoded'
  const section = { input: source.filePath, output: filePath, startSec, endSec, sound } as const
  const cut = await removingFailed(filePath, () => cutClip(ffmpegPath, section, { signal }))
  const track = await readVideoTrackIndex(filePath)
  const durationSec = track?.endSec ?? cut.endSec - cut.startSec
  return { filePath, cut: 're-encode', startSec: cut.startSec, durationSec, videoStartSec: track?.keyframes[0] ?? 0 }
}

async function copyWhole(plan: SubclipPlan, sourceSec: number | undefined, folder: string): Promise<CutFile> {
  const filePath = outputOf(plan, folder)
  await removingFailed(filePath, () => copyFile(plan.source.filePath, filePath, constants.COPYFILE_FICLONE))
  const durationSec = (await readVideoTrackIndex(filePath))?.endSec ?? sourceSec ?? 0
  return { filePath, cut: 'copy', startSec: 0, durationSec, videoStartSec: 0 }
}

function describe(plan: SubclipPlan, file: CutFile, { width, height, fps, audioTracks }: MediaFacts): ExportSubclip {
  const { clipId, filePath, title, capturedAt, muted, manifest } = plan.source
  const { startSec, videoStartSec, ...made } = file
  return defined({
    ...made,
    width,
    height,
    fps,
    audioTracks: muted ? [] : audioTracks,
    rank: plan.rank,
    source: {
      clipId,
      fileName: basename(filePath),
      title,
      capturedAt,
      startSec,
      endSec: startSec + file.durationSec,
    },
    moments: plan.moments.map((moment) => {
      const { atSec, category, score, context, name } = moment
      return defined({
        offsetSec: atSec - startSec + videoStartSec,
        sourceAtSec: atSec,
        category,
        label: exportMomentLabel(moment),
        score,
        context,
        headline: moment === plan.headline,
        name,
      })
    }),
    manifest,
  })
}

/** What the cut files will take, if all parts of a file are as large. */
export async function estimateBytes(plans: readonly SubclipPlan[]): Promise<number> {
  let bytes = 0
  for (const { source, startSec, endSec } of plans) {
    const { size } = await stat(source.filePath).catch(() => ({ size: 0 }))
    const { durationSec } = source
    bytes += durationSec ? (size * Math.max(0, (endSec ?? durationSec) - startSec)) / durationSec : size
  }
  return bytes
}

/**
 * Makes one file for each plan, in the cheapest way that gives the right result: a copy of the whole file, a cut
 * without encoding, or a new encoding. Those that fail are left out.
 */
export async function cutSubclips(
  plans: readonly SubclipPlan[],
  options: CutOptions,
): Promise<{ exported: ExportSubclip[]; skipped: number }> {
  const { folder, mediaFacts, readClip, onProgress } = options
  const tracks = new Map<string, Promise<VideoTrackIndex | undefined>>()
  const trackOf = (path: string) => {
    const track = tracks.get(path) ?? readVideoTrackIndex(path)
    tracks.set(path, track)
    return track
  }

  async function cutSubclip(plan: SubclipPlan, facts: MediaFacts, signal: AbortSignal): Promise<CutFile> {
    const { source, startSec, whole } = plan
    const sourceSec = source.durationSec ?? facts.durationSec
    if (whole && !source.muted) return copyWhole(plan, sourceSec, folder)
    const endSec = plan.endSec ?? sourceSec
    const track = await trackOf(source.filePath)
    const keyframe = track && copyStartKeyframe(track, startSec)
    const controlled = { ...options, signal }
    const copied = track && keyframe !== undefined && (await cutByStreamCopy(plan, track, keyframe, endSec, controlled))
    if (copied) return copied
    if (endSec === undefined) throw new Error('cannot re-encode a subclip with no known end')
    return reencode(plan, endSec, controlled)
  }

  const exported: ExportSubclip[] = []
  onProgress(0, plans.length)
  for (const [index, plan] of plans.entries()) {
    options.signal.throwIfAborted()
    try {
      const subclip = await readClip(plan.source.clipId, async (deleted) => {
        const facts = await mediaFacts(plan.source.filePath)
        const file = await cutSubclip(plan, facts, AbortSignal.any([options.signal, deleted]))
        return describe(plan, file, facts)
      })
      exported.push(subclip)
    } catch (error) {
      console.warn('[export] a subclip could not be cut', error)
    }
    onProgress(index + 1, plans.length)
  }
  options.signal.throwIfAborted()
  return { exported, skipped: plans.length - exported.length }
}
