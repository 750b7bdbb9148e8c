import { EventEmitter } from 'node:events'
import { mkdir, readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { DesktopWindows } from '../../runtime/windows/desktop.ts'
import { isRunning } from '../../processes/is-running.ts'
import {
  ALREADY_RUNNING,
  type CaptureSettings,
  type RecorderError,
  type RecorderEvents,
  type RecorderInformation,
  type RecorderPackage,
  type Replay,
  type ReplayOptions,
} from '../game-platform.ts'
import { startCapture, type RunningCapture } from './capture.ts'
import { followMonitor, followWindow, listRecordableWindows, listRecorderMonitors } from './picture-source.ts'
import { saveReplay } from './save-replay.ts'
import { createSettingsBuilder, type ChosenPicture } from './settings-builder.ts'
import { findSoundSystem } from './sound-system.ts'
import { readToolFeatures, type ToolFeatures } from './tool-features.ts'

const SAVE_TIMEOUT_MS = 5_000
/** The folder of a running buffer; the number of its process follows. */
const BUFFER_PREFIX = '.replay-'

export interface LocalRecorder extends RecorderPackage {
  /** Ends a running buffer and removes its files. */
  close(): Promise<void>
}

interface LocalRecorderOptions {
  ffmpegPath: string
  desktop: DesktopWindows
}

interface ReplayBuffer {
  capture: RunningCapture
  rootFolder: string
}

/** Keeps the last seconds of the screen or of one window, and of the sound, with the media tool alone. */
export function createLocalRecorder({ ffmpegPath, desktop }: LocalRecorderOptions): LocalRecorder {
  const events = new EventEmitter<RecorderEvents>()
  const soundSystem = findSoundSystem()
  const listSounds = async () => (await soundSystem).listDevices()
  const pictures = new WeakMap<CaptureSettings, ChosenPicture>()
  let features: Promise<ToolFeatures> | undefined
  let buffer: ReplayBuffer | undefined
  /** A buffer that starts or stops; another may not start meanwhile. */
  let changing = false
  /** Cuts that are not files yet. A game that is left right after the clip key must not take the clip along. */
  const saving = new Set<Promise<unknown>>()

  const readFeatures = () => {
    features ??= readToolFeatures(ffmpegPath).catch((error: unknown) => {
      features = undefined
      throw error
    })
    return features
  }

  async function queryInformation(): Promise<RecorderInformation> {
    const [monitors, sounds, { encoders }] = await Promise.all([
      listRecorderMonitors(desktop),
      listSounds(),
      readFeatures(),
    ])
    return {
      monitors,
      audio: { inputDevices: sounds.inputs, outputDevices: sounds.outputs },
      video: { encoders: encoders.map(({ type, name }) => ({ type, name })), adapters: [] },
    }
  }

  function follow(settings: CaptureSettings) {
    const chosen = pictures.get(settings)
    if (!chosen) throw new Error('these settings were not built by this recorder')
    return 'monitor' in chosen ? followMonitor(desktop, chosen.monitor) : followWindow(desktop, chosen.window)
  }

  async function startReplays(options: ReplayOptions, settings: CaptureSettings) {
    if (buffer || changing) throw recorderError('a replay buffer is already running', ALREADY_RUNNING, 'AlreadyRunning')
    changing = true
    try {
      const tool = await readFeatures()
      await mkdir(options.rootFolder, { recursive: true })
      await removeLeftBuffers(options.rootFolder)
      const capture = await startCapture({
        ffmpegPath,
        folder: join(options.rootFolder, `${BUFFER_PREFIX}${process.pid}`),
        keepMs: options.bufferSecond * 1000,
        settings,
        trackMask: options.audioTrack ?? 1,
        features: tool,
        picture: follow(settings),
        soundSystem: await soundSystem,
        onStatistics: (statistics) => events.emit('stats', statistics),
        onLost(error) {
          if (buffer?.capture === capture) buffer = undefined
          if (events.listenerCount('error') > 0) events.emit('error', error)
        },
      })
      buffer = { capture, rootFolder: options.rootFolder }
      events.emit('replays-started')
    } finally {
      changing = false
    }
  }

  async function answer(save: Promise<Replay>, done: (replay: Replay) => void) {
    const replay = await save
    saving.delete(save)
    done(replay)
  }

  async function stopReplays() {
    const running = buffer
    buffer = undefined
    if (!running) return
    changing = true
    try {
      await running.capture.stop(Promise.race([Promise.all(saving), sleep(SAVE_TIMEOUT_MS, undefined, { ref: false })]))
    } finally {
      changing = false
    }
  }

  return {
    on: (name, listener) => events.on(name, listener as never),
    removeListener: (name, listener) => events.removeListener(name, listener as never),
    removeAllListeners: () => events.removeAllListeners(),
    queryInformation,
    async createSettingsBuilder(options = {}) {
      const [monitors, windows, sounds, { encoders }] = await Promise.all([
        listRecorderMonitors(desktop),
        listRecordableWindows(desktop),
        listSounds(),
        readFeatures(),
      ])
      return createSettingsBuilder(options, { monitors, windows, sounds, encoders }, (settings, picture) =>
        pictures.set(settings, picture),
      )
    },
    startReplays,
    stopReplays,
    async captureReplay({ fileName, pastDuration }, done) {
      if (!buffer) throw recorderError('the replay buffer is not active', -1, 'NotActive')
      // The caller learns at once that the cut is taken; the file follows.
      const { capture, rootFolder } = buffer
      const output = join(rootFolder, `${fileName}.mp4`)
      const save = saveReplay({ ffmpegPath, capture, pastMs: pastDuration, output }).catch((error: Error): Replay => ({
        error: error.message,
      }))
      saving.add(save)
      void answer(save, done)
    },
    getReplayState: async () => (buffer ? 'active' : 'stopped'),
    close: stopReplays,
  }
}

/** A host that was killed leaves its buffer behind. */
async function removeLeftBuffers(rootFolder: string) {
  for (const name of await readdir(rootFolder))
    if (name.startsWith(BUFFER_PREFIX) && !isRunning(Number(name.slice(BUFFER_PREFIX.length))))
      await rm(join(rootFolder, name), { recursive: true, force: true })
}

function recorderError(message: string, code: number, codeStr: string): RecorderError {
  return Object.assign(new Error(message), { code, codeStr })
}
