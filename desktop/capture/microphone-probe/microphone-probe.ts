/*
 * Records one short replay for each audio setup in `cells` and looks at which audio streams the
 * clip contains. `runMicrophoneProbe` picks the devices once, sends the cells through `runCell`
 * one after another and passes the rows to the report. A failure inside a cell becomes that row's
 * error and the next cell still runs; a failure outside ends the whole run with false. All cells
 * share one recorder, so each stops its replays before the next one starts.
 */
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { defined } from '../../../shared/defined.ts'
import { messageOf } from '../../../shared/message-of.ts'
import { audioStreams, probeStreams } from '../../media/tool/probe-streams.ts'
import { runFfmpeg } from '../../media/tool/run-ffmpeg.ts'
import type { AudioDevice, RecorderPackage, Replay, SettingsBuilder } from '../../platform/game-platform.ts'
import { type ProbedTrack, type ProbeRow, writeReport } from './probe-report.ts'

/**
 * The buffer outlasts the recording, and the recording outlasts the cut: 12 s, 10 s and 8 s. The
 * clip can therefore be filled entirely with sound from its own cell.
 */
const BUFFER_SECONDS = 12
const RECORD_MS = 10_000
const CUT_MS = 8_000
const ANSWER_MS = 30_000
const LOUDNESS_MS = 120_000
const KEPT_OUTPUT = 8_000

/** One way to ask the recorder for sound. */
interface Cell {
  id: string
  label: string
  /**
   * `default` leaves the choice of sources to the runtime. The other two add system sound and
   * microphone by hand, and `per-device-tracks` also assigns each of them its tracks.
   */
  sources: 'default' | 'explicit' | 'per-device-tracks'
  separateAudioTracks: boolean
  audioTrack?: number
  fileFormat?: string
}

const TRACK_1 = 1
const ALL_TRACKS = 255
const cells: readonly Cell[] = [
  {
    id: 'baseline',
    label: 'default sources · separateAudioTracks off · audioTrack default',
    sources: 'default',
    separateAudioTracks: false,
  },
  {
    id: 'default-track1',
    label: 'default sources · separateAudioTracks on · audioTrack Track1',
    sources: 'default',
    separateAudioTracks: true,
    audioTrack: TRACK_1,
  },
  {
    id: 'default-all-tracks',
    label: 'default sources · separateAudioTracks on · audioTrack AllTracks',
    sources: 'default',
    separateAudioTracks: true,
    audioTrack: ALL_TRACKS,
  },
  {
    id: 'explicit-track1',
    label: 'explicit sources · separateAudioTracks on · audioTrack Track1',
    sources: 'explicit',
    separateAudioTracks: true,
    audioTrack: TRACK_1,
  },
  {
    id: 'explicit-all-tracks',
    label: 'explicit sources · separateAudioTracks on · audioTrack AllTracks',
    sources: 'explicit',
    separateAudioTracks: true,
    audioTrack: ALL_TRACKS,
  },
  {
    id: 'per-device-tracks',
    label: 'per-device track allocation · audioTrack AllTracks',
    sources: 'per-device-tracks',
    separateAudioTracks: true,
    audioTrack: ALL_TRACKS,
  },
  {
    id: 'per-device-tracks-mkv',
    label: 'per-device track allocation · audioTrack AllTracks · mkv',
    sources: 'per-device-tracks',
    separateAudioTracks: true,
    audioTrack: ALL_TRACKS,
    fileFormat: 'mkv',
  },
]

/** How loud a stream is, from what the media tool says at its end. */
async function measureLoudness(ffmpegPath: string, file: string, index: number): Promise<number | undefined> {
  // `0:index` counts all streams of the file, video included, which is why the probed stream index
  // is used and not the position among the audio streams. The null output decodes the sound
  // without writing a file.
  const args = ['-hide_banner', '-i', file, '-map', `0:${index}`, '-af', 'ebur128=peak=true', '-f', 'null', '-']
  try {
    const { stderrTail } = await runFfmpeg(ffmpegPath, args, LOUDNESS_MS, 'loudness', { tailChars: KEPT_OUTPUT })
    // The filter prints running values before its summary, so the last match is the one for the
    // whole stream: "I: -23.4 LUFS" gives -23.4. Without a match the number is NaN and the result
    // undefined.
    const loudness = Number([...stderrTail.matchAll(/I:\s*(-?[\d.]+) LUFS/g)].at(-1)?.[1])
    return Number.isFinite(loudness) ? loudness : undefined
  } catch (error) {
    console.warn('[mic-spike] ffmpeg loudness measurement failed', error)
    return undefined
  }
}

function addSound(builder: SettingsBuilder, cell: Cell, { id, name }: AudioDevice) {
  const { sources, separateAudioTracks } = cell
  if (sources === 'default') return
  // The method is optional in the runtime. Throwing here fails just this cell, since `runCell`
  // puts the message into its row.
  if (!builder.addAudioDefaultCapture)
    throw new Error('this runtime cannot re-add system audio after opting out of the default sources')
  // For `explicit` the `tracks` key is absent, so the runtime decides where the sound goes.
  const onTrack = (tracks: number) => (sources === 'per-device-tracks' ? { tracks } : {})
  builder.addAudioDefaultCapture('output', { separateAudioTracks, ...onTrack(3) })
  builder.addAudioCapture({ id, name }, { separateAudioTracks, ...onTrack(4) })
}

/**
 * A timeout, a rejection and an answer without a file all resolve to a replay with an `error`, so
 * the caller has one check to make.
 */
function cut(recorder: RecorderPackage, id: string): Promise<Replay> {
  return new Promise((resolve) => {
    // Without this limit a callback that never comes would hang the whole run. An answer after the
    // limit changes nothing, as a promise settles once.
    const timer = setTimeout(resolve, ANSWER_MS, { error: 'captureReplay never called back' })
    const answer = (replay: Replay) => {
      clearTimeout(timer)
      resolve(replay)
    }
    recorder
      .captureReplay({ fileName: `mic-spike-${id}`, pastDuration: CUT_MS, timeout: 0 }, (replay) =>
        answer(replay?.filePath ? replay : { error: replay?.error ?? 'captureReplay returned no file' }),
      )
      .catch((error: unknown) => {
        console.warn(`[mic-spike] captureReplay rejected for ${id}`, error)
        answer({ error: `captureReplay rejected: ${messageOf(error)}` })
      })
  })
}

async function describeFile(ffmpeg: string, filePath: string) {
  const probe = await probeStreams(ffmpeg, filePath)
  if (!probe) throw new Error('clip written but not probeable')
  const streams = audioStreams(probe)
  const audioTracks: ProbedTrack[] = []
  for (const { index, codec, channels, title } of streams) {
    // A lone stream has already missed the goal of separate tracks, so the slow measurement is
    // skipped. With several, the loudness shows whether each one carries sound.
    const loudnessLufs = streams.length > 1 ? await measureLoudness(ffmpeg, filePath, index) : undefined
    audioTracks.push(defined({ index, codec, channels, title, loudnessLufs }))
  }
  // The container is the one found in the file, which need not be the one asked for.
  return { containerFormat: probe.formatName, audioTrackCount: streams.length, audioTracks }
}

interface Bench {
  recorder: RecorderPackage
  ffmpeg: string
  /** Where the recordings go. */
  folder: string
  monitorId: string
  microphone: AudioDevice
}

/**
 * The row is filled in as the steps succeed, so an error also tells how far the cell got: `armed`
 * without `captured` means that the cut failed, and `captured` with an error that the clip could
 * not be examined.
 */
async function runCell({ recorder, ffmpeg, folder, monitorId, microphone }: Bench, cell: Cell): Promise<ProbeRow> {
  const { id, label, sources, separateAudioTracks, audioTrack, fileFormat } = cell
  const row: ProbeRow = { id, label, armed: false, captured: false }
  try {
    const builder = await recorder.createSettingsBuilder({
      separateAudioTracks,
      ...(sources !== 'default' && { includeDefaultAudioSources: false }),
    })
    builder.addScreenSource({ monitorId })
    addSound(builder, cell, microphone)
    await recorder.startReplays(
      defined({ bufferSecond: BUFFER_SECONDS, rootFolder: folder, audioTrack, fileFormat }),
      builder.build(),
    )
    row.armed = true
    // A replay is cut from the past, so there must be enough of it before `cut()` asks for the
    // last 8 s.
    await delay(RECORD_MS)
    const { filePath, error } = await cut(recorder, id)
    if (!filePath) throw new Error(messageOf(error))
    Object.assign(row, { captured: true, filePath })
    Object.assign(row, await describeFile(ffmpeg, filePath))
  } catch (error) {
    row.error = messageOf(error)
  } finally {
    // Runs after a failed start too. A failure to stop is only logged, so that the finished row is
    // not lost.
    await recorder
      .stopReplays()
      .catch((error: unknown) => console.warn(`[mic-spike] stopReplays after ${id} failed`, error))
  }
  return row
}

async function findDevices(recorder: RecorderPackage) {
  const { monitors, audio } = await recorder.queryInformation()
  // Falls back to the first monitor when none is marked as primary; the microphone below is chosen
  // the same way.
  const monitor = monitors.find(({ primary }) => primary) ?? monitors[0]
  if (!monitor) throw new Error('[mic-spike] no monitor to capture — cannot run the matrix')
  const microphone = audio.inputDevices.find(({ isDefault }) => isDefault) ?? audio.inputDevices[0]
  if (!microphone)
    throw new Error(
      '[mic-spike] no microphone enumerated — refusing to run, because every cell would report one track and the matrix would read as a FAIL',
    )
  return { monitorId: monitor.id, microphone }
}

/**
 * An experiment for developers, which runs before the first recording with `KESTOVA_MIC_SPIKE=1`: tries every way to
 * record the microphone, and writes down which of them gives it a track of its own. False when it could not run; the
 * recorder is then free to arm as usual.
 */
export async function runMicrophoneProbe(
  recorder: RecorderPackage,
  { ffmpeg, stagingFolder, userData }: { ffmpeg: string | undefined; stagingFolder: string; userData: string },
): Promise<boolean> {
  // Checked before any folder is made or the recorder is touched.
  if (!ffmpeg) {
    console.warn(
      '[mic-spike] no bundled ffmpeg — the clips cannot be probed, so the matrix would report nothing; arming normally instead',
    )
    return false
  }
  const folder = join(stagingFolder, 'mic-spike')
  const reportFolder = join(userData, 'mic-spike')
  try {
    await Promise.all([folder, reportFolder].map((each) => mkdir(each, { recursive: true })))
    // Queried once, so that all rows are about the same monitor and microphone.
    const devices = await findDevices(recorder)
    const rows: ProbeRow[] = []
    // One at a time, because parallel cells would start and stop replays on the same recorder.
    for (const cell of cells) {
      console.log(`[mic-spike] ${cell.id}: ${cell.label}`)
      rows.push(await runCell({ recorder, ffmpeg, folder, ...devices }, cell))
    }
    await writeReport(reportFolder, devices.microphone.name, rows)
    // Means that the run was completed, even if no cell separated the microphone.
    return true
  } catch (error) {
    console.warn('[mic-spike] matrix run failed — arming normally instead', error)
    return false
  }
}
