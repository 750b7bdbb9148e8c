import { once } from 'node:events'
import type { Writable } from 'node:stream'
import { setTimeout as sleep } from 'node:timers/promises'
import { isDeepStrictEqual } from 'node:util'
import { FIRST_FURTHER_PIPE, startProcess } from '../../processes/start-process.ts'
import type { PictureSource } from '../../runtime/windows/desktop.ts'
import type { CaptureSettings, RecorderStatistics } from '../game-platform.ts'
import { createLineSplitter, stopAndWait } from '../sidecar-process.ts'
import { pictureArguments, soundArguments } from './capture-command.ts'
import { createPictureRing, type PictureCut } from './picture-ring.ts'
import type { PictureFinder } from './picture-source.ts'
import { createSoundRing } from './sound-ring.ts'
import type { SoundSystem } from './sound-system.ts'
import type { ToolFeatures } from './tool-features.ts'
import { createToolReport } from './tool-report.ts'

/** The tool needs about this long until its first picture. */
const TOOL_START_MS = 300
/** Times in the streams begin here, because the muxer would shift a stream with times before zero. */
const STREAM_LEAD_MS = 1_000
const LOOK_EVERY_MS = 150
const FIRST_PICTURE_TIMEOUT_MS = 10_000
const STALLED_AFTER_MS = 3_000
const STOP_TIMEOUT_MS = 2_000
/** How long a cut waits for its end when the machine is too busy to record in time. */
const CATCH_UP_MS = 2_000
/** The last pictures of a game that has just closed are what the player wants; later, only what there was lately. */
const MAX_BEHIND_MS = 5_000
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
  picture: PictureFinder
  soundSystem: SoundSystem
  onStatistics(statistics: RecorderStatistics): void
  /** The recording ended by itself and does not come back. */
  onLost(error: Error): void
}

export interface CaptureCut extends PictureCut {
  /** What was heard meanwhile, with the times of the same clock. */
  sound(): Promise<Buffer>
  startTimeEpoch: number
  /**
   * To be asked once the parts are read. When the pictures ended before the cut did, because the game's window closed,
   * this is one of the same length that ends with them.
   */
  earlier(): CaptureCut | undefined
}

export interface RunningCapture {
  /** The last moments before now. Its end is still on the way through the encoder and follows within a fraction of a second. */
  cut(pastMs: number): CaptureCut | undefined
  /** Ends the recording at once; what it holds can be cut until `keepUntil` settles. */
  stop(keepUntil?: Promise<unknown>): Promise<void>
}

/**
 * Records until it is stopped. Resolves with the first picture. Picture and sound come from a tool each: one for the
 * picture knows a single size and is followed by another when that changes, while the sound goes on without a gap.
 */
export async function startCapture(run: CaptureRun): Promise<RunningCapture> {
  const { settings, features, trackMask, soundSystem } = run
  const pictures = createPictureRing(run)
  const sounds = createSoundRing(run)
  const stopping = new AbortController()
  const { signal } = stopping
  const tools = new Set<ReturnType<typeof startProcess>>()

  /** The wall-clock time at which the recording's own clock stood at zero. */
  const zeroMs = Date.now() + TOOL_START_MS - STREAM_LEAD_MS
  const startAt = (streamMs: number) => ({ streamMs, wallClockMs: zeroMs + streamMs })
  let isSeeing = false

  function startTool(args: readonly string[], onStatistics: CaptureRun['onStatistics'], furtherInputs = 0) {
    const tool = startProcess(run.ffmpegPath, args, { furtherInputs })
    tools.add(tool)
    const report = createToolReport(onStatistics)
    tool.stderr.setEncoding('utf8').on('data', createLineSplitter(report.take))
    const ended = once(tool, 'close').finally(() => tools.delete(tool))
    return { tool, complaint: ended.then(report.lastComplaint) }
  }

  /** Runs the tool until its picture changes or something fails. */
  async function recordPicture(picture: PictureSource) {
    const start = startAt(Date.now() + TOOL_START_MS - zeroMs)
    const input = run.picture.inputOf(picture)
    const { tool, complaint } = startTool(pictureArguments(input, settings, features, start), run.onStatistics)
    // Counted in looks, not by the clock: a host that was busy for seconds has not read the pictures that came.
    let looksLeft = FIRST_PICTURE_TIMEOUT_MS / LOOK_EVERY_MS
    let seen: PictureSource | undefined = picture
    let hasPicture = false

    async function look() {
      looksLeft -= 1
      if (looksLeft < 0) tool.kill('SIGKILL')
      const now = await run.picture.find().catch(() => undefined)
      // A window that is being dragged has many sizes; the one that it keeps counts.
      if (!isDeepStrictEqual(now, picture) && isDeepStrictEqual(now, seen)) tool.kill()
      seen = now
    }
    const looking = setInterval(() => void look(), LOOK_EVERY_MS)

    pictures.beginStream()
    tool.stdout.on('data', (chunk: Buffer) => {
      hasPicture = true
      isSeeing = true
      looksLeft = STALLED_AFTER_MS / LOOK_EVERY_MS
      pictures.write(chunk)
    })
    const lastWords = await complaint.finally(() => clearInterval(looking))
    isSeeing = false
    return { hasPicture, lastWords }
  }

  async function keepPictures() {
    let failures = 0
    let tried: PictureSource | undefined
    while (!signal.aborted) {
      const picture = await run.picture.find()
      if (signal.aborted) return
      if (!picture && !pictures.span) throw new Error('there is nothing to see of what is to be recorded')
      if (picture) {
        console.log(`[recorder] recording a picture of ${picture.width}x${picture.height}`)
        const { hasPicture, lastWords } = await recordPicture(picture)
        // A size that is out of date by the time the tool has started is no failure.
        failures = !hasPicture && isDeepStrictEqual(picture, tried) ? failures + 1 : 0
        tried = picture
        if (!pictures.span || failures > MAX_RESTARTS_IN_A_ROW)
          throw new Error(lastWords || 'the recording ended by itself')
        if (hasPicture) continue
      }
      await sleep(RESTART_AFTER_MS)
    }
  }

  async function keepSounds() {
    const { outputs = [], inputs = [] } = settings.audioSettings
    const sources = soundSystem.canHear(features) ? [...outputs, ...inputs] : []
    for (let failures = 0; !signal.aborted; failures += 1) {
      // Players pass over a gap in the sound and play the rest too early, so the next tool begins with silence.
      const start = startAt(sounds.endMs ?? STREAM_LEAD_MS)
      const args = soundArguments(sources, trackMask, soundSystem.inputOf, start)
      const { tool, complaint } = startTool(args, () => {}, soundSystem.feed && sources.length)
      const endFeed = soundSystem.feed?.(tool.stdio.slice(FIRST_FURTHER_PIPE) as Writable[], sources, start.wallClockMs)
      sounds.beginStream()
      tool.stdout.on('data', (chunk: Buffer) => {
        failures = 0
        sounds.write(chunk)
      })
      const lastWords = await complaint.finally(endFeed)
      if (failures >= MAX_RESTARTS_IN_A_ROW) throw new Error(lastWords || 'the sound ended by itself')
      if (!signal.aborted) await sleep(RESTART_AFTER_MS)
    }
  }

  async function firstPicture() {
    const giveUpAt = Date.now() + FIRST_PICTURE_TIMEOUT_MS
    while (!pictures.span) {
      if (Date.now() > giveUpAt) throw new Error('the recording shows no picture')
      await sleep(20, undefined, { signal })
    }
  }

  async function stop(keepUntil?: Promise<unknown>) {
    stopping.abort()
    await Promise.all([...tools].map((tool) => stopAndWait(tool, STOP_TIMEOUT_MS)))
    run.picture.close()
    await keepUntil
    await pictures.clear()
  }

  const recording = Promise.all([keepPictures(), keepSounds()])
  try {
    await Promise.race([recording, firstPicture()])
  } catch (error) {
    recording.catch(() => {}) // it ends with the same failure, or because it is stopped
    await stop()
    throw error
  }
  recording.catch(async (error: Error) => {
    if (signal.aborted) return
    await stop()
    run.onLost(error)
  })

  function cutUntil(endMs: number, pastMs: number): CaptureCut | undefined {
    const isComing = isSeeing
    let seenUntilMs = endMs
    async function catchUpPictures() {
      await catchUp(() => !isSeeing || (pictures.span?.endMs ?? endMs) >= endMs)
      if (isComing) seenUntilMs = pictures.span?.endMs ?? endMs
    }
    const cut = pictures.cut(endMs - pastMs, catchUpPictures())
    if (!cut) return undefined
    return {
      ...cut,
      startTimeEpoch: zeroMs + cut.startMs,
      async sound() {
        await catchUp(() => tools.size === 0 || (sounds.endMs ?? 0) >= endMs)
        return sounds.cut(cut.startMs, endMs)
      },
      earlier: () => (seenUntilMs < endMs ? cutUntil(seenUntilMs, pastMs) : undefined),
    }
  }

  return {
    cut(pastMs) {
      const nowMs = Date.now() - zeroMs
      const seenUntilMs = pictures.span?.endMs ?? 0
      if (isSeeing) return cutUntil(nowMs, pastMs)
      const behindMs = nowMs - seenUntilMs
      // Sound alone would be no clip, and no edit finds a picture in it.
      return cutUntil(seenUntilMs, behindMs > MAX_BEHIND_MS ? pastMs - behindMs : pastMs)
    },
    stop,
  }
}

async function catchUp(isThere: () => boolean) {
  const giveUpAt = Date.now() + CATCH_UP_MS
  while (!isThere() && Date.now() < giveUpAt) await sleep(5)
}
