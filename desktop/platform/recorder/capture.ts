import { once } from 'node:events'
import { setTimeout as sleep } from 'node:timers/promises'
import { isDeepStrictEqual } from 'node:util'
import { startProcess } from '../../processes/start-process.ts'
import type { CaptureSettings, RecorderStatistics } from '../game-platform.ts'
import { createLineSplitter, stopAndWait } from '../sidecar-process.ts'
import { captureArguments } from './capture-command.ts'
import type { PictureSource } from './picture-source.ts'
import { createReplayRing, type ReplayCut } from './replay-ring.ts'
import type { ToolFeatures } from './tool-features.ts'
import { createToolReport } from './tool-report.ts'

/** The tool needs about this long until its first picture; the recording's clock begins then. */
const TOOL_START_MS = 400
/** Times in the stream begin here, because the muxer would shift a stream with times before zero. */
const STREAM_LEAD_MS = 1_000
const LOOK_EVERY_MS = 500
const FIRST_PICTURE_TIMEOUT_MS = 10_000
/** Without pictures the tool may go on with the sound alone. */
const STALLED_AFTER_MS = 3_000
const STOP_TIMEOUT_MS = 2_000
const RESTART_AFTER_MS = 500
const MAX_RESTARTS_IN_A_ROW = 5

interface CaptureRun {
  ffmpegPath: string
  /** For the seconds held; removed at the end. */
  folder: string
  keepMs: number
  settings: CaptureSettings
  trackMask: number
  features: ToolFeatures
  /** Answers nothing while there is nothing to see of it, and rejects once it is gone for good. */
  findPicture(): Promise<PictureSource | undefined>
  onStatistics(statistics: RecorderStatistics): void
  /** The recording ended by itself and does not come back. */
  onLost(error: Error): void
}

export interface RunningCapture {
  /** Waits until the recording has reached this wall-clock time; answers it, or how far the recording got in time. */
  reach(wallClockMs: number, timeoutMs: number): Promise<number>
  /** What was recorded from this wall-clock time on; nothing when that is after the last picture. */
  cut(startMs: number): (ReplayCut & { startTimeEpoch: number }) | undefined
  /** Ends the recording at once; what it holds can be cut until `keepUntil` settles. */
  stop(keepUntil?: Promise<unknown>): Promise<void>
}

/** Records until it is stopped. Resolves with the first picture. */
export async function startCapture(run: CaptureRun): Promise<RunningCapture> {
  const ring = createReplayRing(run)
  const epochMs = Date.now() + TOOL_START_MS
  const stopping = new AbortController()
  const { signal } = stopping
  let tool: ReturnType<typeof startProcess> | undefined
  let canvas: ReturnType<typeof outputSize> | undefined
  let runsWithoutPicture = 0

  /** Wall-clock time of a moment on the stream's clock. */
  const wallClock = (streamMs: number) => epochMs + streamMs - STREAM_LEAD_MS
  const recordedUntil = () => wallClock(ring.span?.endMs ?? 0)

  /** Runs the tool until its picture changes or something fails; resolves with its last complaint. */
  async function record(picture: PictureSource): Promise<string> {
    canvas ??= outputSize(run.settings, picture)
    const runEpochMs = Date.now() + TOOL_START_MS
    const streamStartMs = STREAM_LEAD_MS + runEpochMs - epochMs
    const options = { ...run, picture, canvas, epochMs: runEpochMs, streamStartMs }
    const running = startProcess(run.ffmpegPath, captureArguments(options))
    tool = running

    // Counted in looks, not by the clock: a host that was busy for seconds has not read the pictures that came.
    let looksLeft = FIRST_PICTURE_TIMEOUT_MS / LOOK_EVERY_MS
    const guard = setInterval(() => {
      looksLeft -= 1
      if (looksLeft < 0) running.kill('SIGKILL')
      // The tool keeps grabbing the place and size that it was started with.
      void run.findPicture().then(
        (now) => isDeepStrictEqual(now, picture) || running.stdin.end('q'),
        () => running.kill('SIGKILL'),
      )
    }, LOOK_EVERY_MS)

    const report = createToolReport(run.onStatistics)
    running.stderr.setEncoding('utf8').on('data', createLineSplitter(report.take))
    running.stdin.on('error', () => {}) // it may be gone before it is asked to end
    let lastPictureMs = ring.span?.endMs
    running.stdout.on('data', (chunk: Buffer) => {
      ring.write(chunk)
      if (ring.span?.endMs === lastPictureMs) return
      lastPictureMs = ring.span?.endMs
      runsWithoutPicture = 0
      looksLeft = STALLED_AFTER_MS / LOOK_EVERY_MS
    })
    try {
      await once(running, 'close')
      return report.lastComplaint()
    } finally {
      clearInterval(guard)
    }
  }

  async function keepRecording() {
    while (!signal.aborted) {
      const picture = await run.findPicture()
      if (signal.aborted) return
      if (!picture && !ring.span) throw new Error('there is nothing to see of what is to be recorded')
      if (picture) {
        if (ring.span) console.log('[recorder] the recording goes on with a new picture')
        runsWithoutPicture += 1
        const complaint = await record(picture)
        if (!ring.span || runsWithoutPicture > MAX_RESTARTS_IN_A_ROW)
          throw new Error(complaint || 'the recording ended by itself')
      }
      await sleep(RESTART_AFTER_MS)
    }
  }

  async function firstPicture() {
    const giveUpAt = Date.now() + FIRST_PICTURE_TIMEOUT_MS
    while (!ring.span) {
      if (Date.now() > giveUpAt) throw new Error('the recording shows no picture')
      await sleep(20, undefined, { signal })
    }
  }

  async function stop(keepUntil?: Promise<unknown>) {
    stopping.abort()
    tool?.stdin.end('q')
    await stopAndWait(tool, STOP_TIMEOUT_MS)
    await keepUntil
    await ring.clear()
  }

  const recording = keepRecording()
  try {
    await Promise.race([recording, firstPicture()])
  } catch (error) {
    recording.catch(() => {}) // it ends with the same failure, or because it is stopped
    await stop()
    throw error
  }
  recording.catch(async (error: Error) => {
    if (signal.aborted) return
    await ring.clear()
    run.onLost(error)
  })

  return {
    async reach(wallClockMs, timeoutMs) {
      const giveUpAt = Date.now() + timeoutMs
      while (recordedUntil() < wallClockMs && Date.now() < giveUpAt) await sleep(10)
      return Math.min(wallClockMs, recordedUntil())
    },
    cut(startMs) {
      const cut = ring.cut(startMs - wallClock(0))
      return cut && { ...cut, startTimeEpoch: wallClock(cut.startMs) }
    },
    stop,
  }
}

function outputSize({ videoSettings }: CaptureSettings, picture: PictureSource) {
  const { baseWidth = picture.width, baseHeight = picture.height } = videoSettings
  return { width: videoSettings.outputWidth ?? baseWidth, height: videoSettings.outputHeight ?? baseHeight }
}
