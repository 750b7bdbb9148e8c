/*
 * Turns a file of a recording into loudness frames and sound windows by way of a remote service.
 * ffmpeg packs the sound into a temporary Ogg file and its loudness is read on the way; then the
 * file is uploaded, the scan is started, and its status is polled until windows can be fetched.
 * Packing and uploading give way to a stream, while starting and polling go on through it.
 * Progress runs to 0.4 for packing, 0.5 after the upload and at most 0.95 while polling.
 */
import { randomUUID } from 'node:crypto'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { messageOf } from '../../../shared/message-of.ts'
import { argList } from '../../media/tool/arg-list.ts'
import { streamStarted, type Hear, type SoundFile } from './hearing.ts'
import type { LoudnessFrame } from './loudness.ts'
import { readSound } from './read-sound.ts'
import { NOT_SIGNED_IN, type SocialScansApi, UNKNOWN_SCAN } from './social-scans-api.ts'

const STREAM_CHECK_MS = 2000
const STARTS = 10
const START_PAUSE_MS = 30_000
const POLL_MS = 5000
const MAX_SCAN_MS = 90 * 60_000

interface CloudScanOptions {
  api: SocialScansApi
  ffmpegPath: string
  tempFolder: string
  isStreaming: () => boolean
  wait?: (ms: number, signal: AbortSignal) => Promise<unknown>
}

/** Has the service listen to the sound of files. How loud they are is measured here, while their sound is packed. */
export function runCloudSocialScan(options: CloudScanOptions): Hear {
  const { api, ffmpegPath, tempFolder, isStreaming } = options
  const { wait = (ms, signal) => delay(ms, undefined, { signal, ref: false }) } = options

  /** Runs a step that would disturb a stream, and ends it when one starts. */
  async function offAir<Result>(signal: AbortSignal, step: (signal: AbortSignal) => Promise<Result>) {
    const stop = new AbortController()
    const checks = setInterval(() => isStreaming() && stop.abort(), STREAM_CHECK_MS)
    try {
      return await step(AbortSignal.any([signal, stop.signal]))
    } catch (error) {
      // Whatever the step failed with, an abort by the check becomes a `Postponed`, which the
      // caller can tell from a real failure and try again later.
      throw stop.signal.aborted ? streamStarted() : error
    } finally {
      clearInterval(checks)
    }
  }

  const packSound = (file: SoundFile, target: string, signal: AbortSignal, onProgress: (share: number) => void) =>
    readSound(ffmpegPath, file, {
      format: 'channel_layouts=mono',
      output: argList`-c:a libopus -b:a 24k -f ogg ${target}`,
      // The sound goes to `target`, so the output stream is only drained here, and progress has to
      // come from the loudness frames.
      consume: async (output) => output.resume(),
      // Offsets count from the start of the recording: with `startMs` 60000 and 120 s of sound, a
      // frame at 90000 gives 30000 / 120000 = 0.25.
      onLoudness: ({ offsetMs }) =>
        onProgress(Math.min(1, (offsetMs - file.startMs) / Math.max(1, file.durationSec * 1000))),
      signal,
    })

  async function start(uploadId: string, signal: AbortSignal) {
    for (let attempt = 1; ; attempt++) {
      signal.throwIfAborted()
      try {
        return await api.start(uploadId)
      } catch (error) {
        // The tenth failure is final, after nine pauses of 30 s. Being signed out ends it at once,
        // since waiting would not help.
        if (attempt === STARTS || messageOf(error) === NOT_SIGNED_IN) throw error
      }
      await wait(START_PAUSE_MS, signal)
    }
  }

  async function waitForWindows(
    uploadId: string,
    { startMs }: SoundFile,
    signal: AbortSignal,
    onProgress: (share: number) => void,
  ) {
    const startedMs = Date.now()
    for (;;) {
      await wait(POLL_MS, signal)
      signal.throwIfAborted()
      const status = await api.status(uploadId).catch((error: unknown) => {
        if (messageOf(error) === UNKNOWN_SCAN) throw error
        return undefined // whatever fails on the way to the service is tried again with the next look
      })
      if (status?.state === 'failed') throw new Error(`the cloud scan failed: ${status.error || 'unknown'}`)
      if (status?.state === 'done' && status.resultUrl) {
        // A result that can't be fetched counts as not there yet, so the loop asks for the status
        // again.
        const windows = await api.fetchWindows(status.resultUrl, startMs, signal).catch(() => undefined)
        if (windows) return windows
      }
      const elapsed = (Date.now() - startedMs) / MAX_SCAN_MS
      if (elapsed > 1) throw new Error('the cloud scan never finished')
      // After 9 of the 90 minutes this gives 0.1 + 0.05 = 0.15, which the caller shows as 0.65.
      onProgress(Math.min(0.45, elapsed + 0.05))
    }
  }

  return async (file, signal, onProgress) => {
    const packed = join(tempFolder, `kestova-social-${randomUUID()}.ogg`)
    let frames: LoudnessFrame[]
    let uploadId: string
    try {
      frames = await offAir(signal, (either) => packSound(file, packed, either, (share) => onProgress(share * 0.4)))
      uploadId = await offAir(signal, (either) => api.upload(packed, file.durationSec, either))
    } finally {
      // Runs after a failure too, and `force` keeps it quiet if ffmpeg never got as far as making
      // the file.
      await rm(packed, { force: true })
    }
    onProgress(0.5)
    await start(uploadId, signal)
    const windows = await waitForWindows(uploadId, file, signal, (share) => onProgress(0.5 + share))
    return { frames, windows }
  }
}
