import { once } from 'node:events'
import { join } from 'node:path'
import type { Writable } from 'node:stream'
import { setTimeout as sleep } from 'node:timers/promises'
import { isDeepStrictEqual } from 'node:util'
import { removeFolder } from '../../files/job-folders.ts'
import { FIRST_FURTHER_PIPE, startProcess } from '../../processes/start-process.ts'
import type { CaptureSettings, RecorderStatistics } from '../game-platform.ts'
import { createLineSplitter, stopAndWait } from '../sidecar-process.ts'
import { pictureEnvironment } from '../window-picture.ts'
import { isBlack } from './black-picture.ts'
import { pictureArguments, soundArguments } from './capture-command.ts'
import { followPictureRun, type PictureRun } from './picture-run.ts'
import type { PictureFinder, SeenPicture } from './picture-source.ts'
import { NothingRecorded, type RecorderTool } from './recorder-tools.ts'
import { createSoundFeeds, NO_SOUND } from './sound-feed.ts'
import type { SoundSystem } from './sound-system.ts'
import { createTape, type Tape } from './tape.ts'
import { createToolReport, type ToolReport } from './tool-report.ts'
import { watchWallClock } from './wall-clock.ts'

const STOP_TIMEOUT_MS = 2_000
const RESTART_AFTER_MS = 500
/**
 * A picture that is black for this long counts as one that can't be recorded. That happens with some games in exclusive
 * full screen.
 */
const BLACK_AFTER_MS = 20_000
const MAX_RESTARTS_IN_A_ROW = 5

interface CaptureRun {
  tool: RecorderTool
  /** For the seconds held; removed at the end. */
  folder: string
  keepMs: number
  settings: CaptureSettings
  trackMask: number
  picture: PictureFinder
  soundSystem: SoundSystem
  /** Resolves when all cuts have been read. Only then may the recorded files be deleted. */
  untilSaved(): Promise<unknown>
  onStatistics(statistics: RecorderStatistics): void
  /** The first picture is there: of all, or since the recording began anew. */
  onStarted(): void
  /** Nothing but black has been seen since a picture began. */
  onBlack(picture: SeenPicture): void
  /** The recording ended by itself and does not come back. */
  onLost(error: Error): void
}

export interface RunningCapture extends Pick<Tape, 'cut'> {
  /** To be asked when there is nothing to cut: whether the first picture is on its way, or nothing is in sight. */
  isStarting(): boolean
  /** Goes on with other settings, and holds as much from now on. */
  adjust(next: Pick<CaptureRun, 'settings' | 'keepMs' | 'trackMask'>): void
  /** Ends the recording at once. */
  stop(): Promise<void>
}

const pictureOf = ({ videoSettings, videoEncoderSettings }: CaptureSettings) => [videoSettings, videoEncoderSettings]
const soundOf = ({ settings, trackMask }: Pick<CaptureRun, 'settings' | 'trackMask'>) => [
  settings.audioSettings,
  trackMask,
]
const hearsMicrophone = ({ audioSettings }: CaptureSettings) => (audioSettings.inputs ?? []).length > 0

/**
 * Records until it is stopped. Resolves with the first picture, or when there is none yet: while a game is covered,
 * minimised or behind the lock screen, the recording pauses. Picture and sound are recorded by separate runs of the
 * media tool. One for the picture has a fixed size, and is replaced when the game changes its size, while the sound
 * goes on without a gap.
 */
export async function startCapture(run: CaptureRun): Promise<RunningCapture> {
  const feeds = createSoundFeeds(run.soundSystem)
  let { settings, keepMs, trackMask } = run
  const stopping = new AbortController()
  const { signal } = stopping
  const tools = new Set<ReturnType<typeof startProcess>>()
  let tapes = 0
  let tape = newTape()
  let pictureRun: PictureRun | undefined
  let endSound: (() => void) | undefined
  let hasBegun = false
  let isInSight = true
  let answerStart: (() => void) | undefined
  const start = new Promise<void>((resolve) => (answerStart = resolve))

  function noteBegun() {
    hasBegun = true
    answerStart?.()
  }

  function newTape() {
    tapes += 1
    return createTape({ folder: join(run.folder, String(tapes)), keepMs })
  }

  /**
   * The clock was changed, or the machine was asleep. The tools use the wall clock, and would fill the time between
   * with copies of one picture.
   */
  function beginAnew() {
    console.log('[recorder] the clock has leapt, as after sleep — recording anew')
    const before = tape
    tape = newTape()
    feeds.close()
    for (const tool of tools) tool.kill('SIGKILL')
    before.end()
    void run.untilSaved().then(before.clear)
  }

  function startTool(args: readonly string[], report: ToolReport, furtherInputs?: number) {
    const tool = startProcess(run.tool.path, args, { furtherInputs, environment: pictureEnvironment })
    tools.add(tool)
    tool.stderr.setEncoding('utf8').on('data', createLineSplitter(report.take))
    const ended = once(tool, 'close').finally(() => tools.delete(tool))
    return { tool, complaint: ended.then(report.lastComplaint) }
  }

  /** Runs the tool until its picture changes or something fails. */
  async function recordPicture(picture: SeenPicture, to: Tape) {
    const { asksWindow } = picture.way
    const args = pictureArguments(picture.input, settings, run.tool, to.pictureStart({ isOnlyOne: asksWindow }))
    const report = createToolReport(run.onStatistics, asksWindow ? settings.videoSettings.fps : undefined)
    const { tool, complaint } = startTool(args, report)
    pictureRun = followPictureRun({
      picture,
      tool,
      ended: complaint,
      tape: to,
      findPicture: run.picture.find,
      onFirstPicture() {
        noteBegun()
        run.onStarted()
      },
    })
    const judging = setTimeout(() => void judge(picture, to), BLACK_AFTER_MS)
    const hasPicture = await pictureRun.hadPicture.finally(() => clearTimeout(judging))
    return { hasPicture, lastWords: await complaint }
  }

  async function judge(picture: SeenPicture, { pictures }: Tape) {
    const { endMs = 0 } = pictures.span ?? {}
    const cut = run.tool.ways.length > 1 && pictures.cut(endMs - BLACK_AFTER_MS, endMs, Promise.resolve())
    if (cut && (await isBlack(run.tool.path, cut).catch(() => false))) run.onBlack(picture)
  }

  async function keepPictures() {
    let failures = 0
    let before: SeenPicture | undefined
    while (!signal.aborted) {
      const picture = await run.picture.find()
      if (signal.aborted) return
      isInSight = picture !== undefined
      if (!picture) {
        tape.isSeeing = false
        noteBegun() // with a pause
        await sleep(RESTART_AFTER_MS)
        continue
      }
      if (!isDeepStrictEqual(picture, before))
        console.log(`[recorder] recording a picture of ${picture.width}x${picture.height} by ${picture.way.name}`)
      before = picture
      const to = tape
      const { hasPicture, lastWords } = await recordPicture(picture, to)
      if (hasPicture || to !== tape) {
        failures = 0
        continue
      }
      // It doesn't count as a failure if the window has got another size meanwhile.
      failures = isDeepStrictEqual(await run.picture.find(), picture) ? failures + 1 : 0
      if (failures > (hasBegun ? MAX_RESTARTS_IN_A_ROW : 0))
        throw new NothingRecorded(lastWords || 'the recording ended by itself', picture)
      await sleep(RESTART_AFTER_MS)
    }
  }

  async function keepSounds() {
    for (let failures = 0; !signal.aborted; failures += 1) {
      const { outputs = [], inputs = [] } = settings.audioSettings
      const sources = [...outputs, ...inputs]
      if (sources.length === 0) sources.push(NO_SOUND)
      const { sounds, soundStart } = tape
      const from = soundStart()
      const args = soundArguments(sources, feeds.hear(sources), trackMask, from)
      const report = createToolReport()
      const { tool, complaint } = startTool(args, report, sources.length)
      const pipes = tool.stdio.slice(FIRST_FURTHER_PIPE) as Writable[]
      let hasNext = false
      endSound = () => {
        hasNext = true
        endFeed()
        for (const pipe of pipes) pipe.end() // newer tools don't end before their inputs do
        tool.kill()
      }
      const endFeed = feeds.give(pipes, from.wallClockMs, endSound)
      sounds.beginStream()
      tool.stdout.on('data', (chunk: Buffer) => {
        failures = 0
        sounds.write(chunk)
      })
      const lastWords = await complaint.finally(endFeed)
      if (hasNext) continue
      if (failures >= MAX_RESTARTS_IN_A_ROW) throw new Error(lastWords || 'the sound ended by itself')
      if (!signal.aborted) await sleep(RESTART_AFTER_MS)
    }
  }

  async function stop() {
    stopping.abort()
    endWatch()
    endSound?.()
    await Promise.all([...tools].map((tool) => stopAndWait(tool, STOP_TIMEOUT_MS)))
    tape.end()
    run.picture.close()
    await run.untilSaved()
    await tape.clear()
    await removeFolder(run.folder)
  }

  const endWatch = watchWallClock(beginAnew)
  const recording = Promise.all([keepPictures(), keepSounds().finally(feeds.close)])
  try {
    await Promise.race([recording, start])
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

  return {
    isStarting: () => isInSight,
    cut(pastMs, endedAgoMs) {
      pictureRun?.renewIfStill()
      return tape.cut(pastMs, endedAgoMs)
    },
    adjust(next) {
      const before = { settings, trackMask }
      ;({ settings, keepMs, trackMask } = next)
      tape.keep(keepMs)
      // A new run begins, as after a change of size.
      if (!isDeepStrictEqual(pictureOf(settings), pictureOf(before.settings))) pictureRun?.replace()
      if (isDeepStrictEqual(soundOf({ settings, trackMask }), soundOf(before))) return
      // The microphone was switched off, and what has been recorded so far has its sound in it.
      if (hearsMicrophone(before.settings) && !hearsMicrophone(settings)) tape.forgetSounds()
      endSound?.()
    },
    stop,
  }
}
