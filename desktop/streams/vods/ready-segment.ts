import { rm } from 'node:fs/promises'
import { dirname, extname, parse } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { VodSegment } from '../../../shared/records/vod.ts'
import { freePath } from '../../files/capture-names.ts'
import { type FilePrint, fingerprint, isSamePrint } from '../../files/file-print.ts'
import { hasRoomFor } from '../../files/free-bytes.ts'
import { moveFile } from '../../files/move-file.ts'
import { flushFile } from '../../files/replace-file.ts'
import { workFileOf } from '../../files/video-names.ts'
import { readDuration } from '../../media/clips/video-duration.ts'
import { argList } from '../../media/tool/arg-list.ts'
import { type ProbeResult, probeStreams } from '../../media/tool/probe-streams.ts'
import { runJob } from '../../media/tool/run-ffmpeg.ts'

const POLL_MS = 1000
const STABLE_MS = 3000
const MAX_WAIT_MS = 120_000

const REMUX_MS_PER_BYTE = 4000 / 20e6
const MIN_REMUX_MS = 2 * 60_000
const MAX_REMUX_MS = 2 * 3600_000
const MAX_LENGTH_ERROR_SEC = 0.5

const isMp4 = (path: string) => /\.(?:mp4|m4v)$/i.test(path)

export function containerOf(path: string): VodSegment['container'] {
  if (isMp4(path)) return 'mp4'
  return extname(path).toLowerCase() === '.mkv' ? 'mkv' : 'other'
}

/** Waits until a file has kept its size for a while: the streaming program tells of its end a little early. */
async function waitForStableFile(path: string, signal?: AbortSignal): Promise<FilePrint> {
  const startedMs = performance.now()
  let last: FilePrint | undefined
  let sameSinceMs = startedMs
  for (;;) {
    const print = fingerprint(path)
    const now = performance.now()
    if (!print?.size || !isSamePrint(print, last)) sameSinceMs = now
    else if (now - sameSinceMs >= STABLE_MS) return print
    if (now - startedMs >= MAX_WAIT_MS)
      throw new Error(`${path} ${print ? 'was still being written after' : 'did not appear within'} ${MAX_WAIT_MS} ms`)
    last = print
    await wait(POLL_MS, undefined, { signal })
  }
}

/** Only newer tools put such sound into an MP4, and few players find it there. */
const LOSSLESS_SOUND = /^(?:flac|pcm_)/
/** What else OBS and other programs record, such as FFV1 and VP8, has no place in an MP4. */
const MP4_PICTURE = /^(?:h264|hevc|av1|vp9|mpeg4|mpeg[12]video|mjpeg|png)$/

const fitsIntoMp4 = ({ streams }: ProbeResult) =>
  streams.every(
    ({ kind, codec }) =>
      (kind !== 'video' || MP4_PICTURE.test(codec)) && (kind !== 'audio' || !LOSSLESS_SOUND.test(codec)),
  )

/** Copies a recording into an MP4 beside it, if that can have it and there is room. It gets its name once it is whole. */
async function remuxToMp4(ffmpegPath: string, input: string, print: FilePrint, signal?: AbortSignal) {
  const folder = dirname(input)
  const output = freePath(folder, `${parse(input).name}.mp4`)
  const work = workFileOf(output)
  await rm(work, { force: true }) // of a run that was ended: it may take the room that is needed now
  if (!hasRoomFor(print.size, folder)) {
    console.warn(`[vod] there is no room to convert ${input}; it stays as it is`)
    return undefined
  }
  const probe = await probeStreams(ffmpegPath, input)
  if (probe && !fitsIntoMp4(probe)) {
    console.log(`[vod] the picture or sound of ${input} does not fit into an MP4; it stays as it is`)
    return undefined
  }
  // A recording that broke off does not say how long it is; then whatever can be read of it counts.
  const knownSec = probe?.durationSec
  const args = argList`-y -i ${input} -map 0:v -map 0:a? -c copy -movflags +faststart ${work}`
  const timeoutMs = Math.min(MAX_REMUX_MS, Math.max(MIN_REMUX_MS, Math.round(print.size * REMUX_MS_PER_BYTE)))
  try {
    await runJob(ffmpegPath, { args, timeoutMs, label: 'vod-remux' }, { signal })
    const durationSec = (await probeStreams(ffmpegPath, work))?.durationSec
    if (!durationSec || Math.abs(durationSec - (knownSec ?? durationSec)) > MAX_LENGTH_ERROR_SEC)
      throw new Error(`remux of ${input} came out ${durationSec ?? 'unreadable'} s against ${knownSec} s`)
    if (!isSamePrint(print, fingerprint(input))) throw new Error(`${input} was still being written`)
    await flushFile(work) // the recording itself is deleted next
    await moveFile(work, output)
    return { path: output, durationSec }
  } catch (error) {
    await rm(work, { force: true })
    throw error
  }
}

/** Measures a recorded file, and makes an MP4 of it if the player wants that. The file itself stays. */
export async function readySegment(
  segment: VodSegment,
  { ffmpegPath, converts, signal }: { ffmpegPath: string; converts: boolean; signal?: AbortSignal },
): Promise<VodSegment> {
  const { path, container } = segment
  const wantsMp4 = converts && container !== 'mp4'
  if (segment.durationSec !== undefined && !wantsMp4) return segment
  const current = fingerprint(path)
  if (!current) throw new Error(`${path} is missing`)
  const wasMeasured = segment.durationSec !== undefined && segment.sizeBytes === current.size
  const print = wasMeasured ? current : await waitForStableFile(path, signal)
  const remuxed = wantsMp4 ? await remuxToMp4(ffmpegPath, path, print, signal) : undefined
  if (remuxed) {
    const sizeBytes = fingerprint(remuxed.path)?.size ?? print.size
    return { ...segment, ...remuxed, container: 'mp4', sizeBytes, originalPath: path }
  }
  const durationSec = (await probeStreams(ffmpegPath, path))?.durationSec ?? (await readDuration(path))
  if (!durationSec) throw new Error(`could not read ${path}`)
  return { ...segment, sizeBytes: print.size, durationSec }
}
