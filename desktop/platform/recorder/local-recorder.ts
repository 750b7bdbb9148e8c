/*
 * Keeps a running capture of screen and sound and cuts clips out of it on request. Settings come
 * from createSettingsBuilder, which also remembers the picture chosen for them; startReplays looks
 * that picture up, picks a media tool and hands both to startCapture. The outcome is held in one
 * shared variable that adjusting, saving and stopping all read, so there is at most one buffer at
 * a time. A recording that delivers nothing teaches the tool list what failed before another
 * attempt. Saving runs in the background and answers through a callback.
 */
import { EventEmitter } from 'node:events'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { DesktopWindows } from '../../runtime/windows/desktop.ts'
import { VIDEO_ENCODERS } from '../../../shared/video-encoders.ts'
import { createJobFolders } from '../../files/job-folders.ts'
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
import {
  findFullScreenGame,
  followMonitor,
  followWindow,
  listRecordableWindows,
  listRecorderMonitors,
  type PictureFinder,
  seeWith,
} from './picture-source.ts'
import { createRecorderTools, NothingRecorded, type RecorderTool } from './recorder-tools.ts'
import { saveReplay } from './save-replay.ts'
import { createSettingsBuilder, type ChosenPicture } from './settings-builder.ts'
import { findSoundSystem } from './sound-system.ts'
import { type EncoderFeature, SOFTWARE_ENCODER } from './tool-features.ts'

/** Whether players can choose it. */
const isOffered = ({ type }: EncoderFeature) => VIDEO_ENCODERS.some((encoder) => encoder === type)
/**
 * The longest that untilSaved waits, so that a clip that hangs can't hold it up for good.
 */
const SAVE_TIMEOUT_MS = 5_000

export interface LocalRecorder extends RecorderPackage {
  /** Ends a running buffer and removes its files. */
  close(): Promise<void>
}

/** What a recording uses, for the log. */
export interface RecordingMeans {
  mediaTool: string
  /** How the picture is taken. */
  way: string
  encoder: string
  sounds: readonly string[]
}

interface LocalRecorderOptions {
  /** The best media tool first. Others may come while the program runs. */
  findTools: () => readonly string[]
  desktop: DesktopWindows
  /** The buffer's files. Not in the folder of clips, as the player may move that during a game. */
  bufferFolder: string
  onRecording?: ((means: RecordingMeans) => void) | undefined
}

/**
 * Tool and folders are fixed when the recording starts. Adjusting and saving use these, even if a
 * newer choice of tools would come out differently.
 */
interface ReplayBuffer {
  capture: RunningCapture
  tool: RecorderTool
  rootFolder: string
  spareFolder: string
}

/** Keeps the last seconds of the screen or of one window, and of the sound, with the media tool alone. */
export function createLocalRecorder({
  findTools,
  desktop,
  bufferFolder,
  onRecording,
}: LocalRecorderOptions): LocalRecorder {
  const events = new EventEmitter<RecorderEvents>()
  const makeBufferFolder = createJobFolders(bufferFolder)
  // Looked up once; listing devices and starting a recording await the same promise.
  const soundSystem = findSoundSystem()
  const listSounds = async () => (await soundSystem).listDevices()
  // Keyed by the settings object itself, so a copy of built settings is refused by findPicture. An
  // entry goes when its settings are no longer referenced.
  const pictures = new WeakMap<CaptureSettings, ChosenPicture>()
  const tools = createRecorderTools({ findPaths: findTools, ways: desktop.pictureWays })
  let buffer: ReplayBuffer | undefined
  /** A buffer that starts or stops; another may not start meanwhile. */
  let changing = false
  /**
   * Clips that are still being written. If the game ends right after the clip key was pressed, they are finished all
   * the same.
   */
  const saving = new Set<Promise<unknown>>()
  // Covers the clips in the set at the time of the call, not later ones. The timer is
  // unreferenced, so it alone doesn't keep the process alive.
  const untilSaved = () => Promise.race([Promise.all(saving), sleep(SAVE_TIMEOUT_MS, undefined, { ref: false })])

  async function queryInformation(): Promise<RecorderInformation> {
    const [monitors, sounds, { encoders }] = await Promise.all([
      listRecorderMonitors(desktop),
      listSounds(),
      tools.choose(),
    ])
    return {
      monitors,
      audio: { inputDevices: sounds.inputs, outputDevices: sounds.outputs },
      video: { encoders: encoders.filter(isOffered).map(({ type, name }) => ({ type, name })), adapters: [] },
    }
  }

  // A chosen window is followed as such. For a chosen monitor, a full-screen game on it is
  // followed by its window instead, but only if the tool has a way that asks for one. This is
  // decided once for each start: a game that goes full screen later doesn't change the finder.
  async function findPicture(settings: CaptureSettings, tool: RecorderTool): Promise<PictureFinder> {
    const chosen = pictures.get(settings)
    if (!chosen) throw new Error('these settings were not built by this recorder')
    const { fps: frameRate, maxHeight } = settings.videoSettings
    const see = seeWith(tool, { frameRate, maxHeight })
    if ('window' in chosen) return followWindow(desktop, chosen.window, see)
    // Nothing else gets into the picture of a window.
    const game = tool.ways.some(({ asksWindow }) => asksWindow)
      ? await findFullScreenGame(desktop, chosen.monitor)
      : undefined
    return game ? followWindow(desktop, game, see) : followMonitor(desktop, chosen.monitor, see)
  }

  async function follow(settings: CaptureSettings, tool: RecorderTool): Promise<PictureFinder> {
    const picture = await findPicture(settings, tool)
    // While the desktop is locked, the finder reports nothing to see, just as for a minimized
    // window. The lock is checked anew at each look, so the picture returns after unlocking.
    return { ...picture, find: async () => ((await desktop.isLocked()) ? undefined : picture.find()) }
  }

  /** Starts a recording. If no picture comes, tries the next best encoder, way to see the desktop, or media tool. */
  async function record(options: ReplayOptions, settings: CaptureSettings): Promise<ReplayBuffer> {
    // Asked again at each attempt, so that a retry takes into account what learn has just noted.
    const tool = await tools.choose()
    // Comes before the capture, because it may change the encoder type in the settings, and learn
    // must blame the type that was really used.
    useKnownEncoder(settings, tool)
    const learn = async (error: unknown) =>
      error instanceof NothingRecorded && tools.learn(tool, settings.videoEncoderSettings.type, error)
    try {
      const capture = await startCapture({
        tool,
        folder: await makeBufferFolder(),
        keepMs: options.bufferSecond * 1000,
        settings,
        trackMask: options.audioTrack ?? 1,
        picture: await follow(settings, tool),
        soundSystem: await soundSystem,
        untilSaved,
        onStatistics: (statistics) => events.emit('stats', statistics),
        onStarted: () => events.emit('replays-started'),
        onBlack: ({ way }) => tools.leaveBlack(tool, way), // another way shows the next picture
        async onLost(error) {
          // Only the capture that was lost may clear the buffer; a newer one that has taken its
          // place stays.
          if (buffer?.capture === capture) buffer = undefined
          await learn(error)
          // An EventEmitter throws when 'error' is emitted without a listener.
          if (events.listenerCount('error') > 0) events.emit('error', error)
        },
      })
      onRecording?.(meansOf(tool, settings))
      const { rootFolder, spareFolder = rootFolder } = options
      return { capture, tool, rootFolder, spareFolder }
    } catch (error) {
      // Errors other than NothingRecorded make learn return false and go straight to the caller.
      // The attempts end when learn has nothing further to offer.
      if (await learn(error)) return record(options, settings)
      throw error
    }
  }

  async function startReplays(options: ReplayOptions, settings: CaptureSettings) {
    // Both are checked and the flag is set before the first await, so of two calls made at once
    // the second is refused.
    if (buffer || changing) throw recorderError('a replay buffer is already running', ALREADY_RUNNING, 'AlreadyRunning')
    changing = true
    try {
      buffer = await record(options, settings)
    } finally {
      changing = false
    }
  }

  // The promise can't reject, because captureReplay has turned a failure into a replay with an
  // error. So the clip leaves the set and the callback is called in either case.
  async function answer(save: Promise<Replay>, done: (replay: Replay) => void) {
    const replay = await save
    saving.delete(save)
    done(replay)
  }

  async function stopReplays() {
    const running = buffer
    // Cleared before the wait, so that new clips are refused at once and a second stop returns
    // without doing anything. Meanwhile the flag keeps a new buffer from starting until the
    // capture has ended.
    buffer = undefined
    if (!running) return
    changing = true
    try {
      await running.capture.stop()
    } finally {
      changing = false
    }
    void tools.choose().catch(() => {}) // done now, as it may take a while, and the next game shouldn't wait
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
        tools.choose(),
      ])
      // The callback links the built settings to their picture; without that entry startReplays
      // would reject them.
      return createSettingsBuilder(options, { monitors, windows, sounds, encoders }, (settings, picture) =>
        pictures.set(settings, picture),
      )
    },
    startReplays,
    stopReplays,
    async adjustReplays({ bufferSecond, audioTrack: trackMask = 1 }, settings) {
      if (!buffer) throw recorderError('the replay buffer is not active', -1, 'NotActive')
      // Checked against the tool that is recording, not the best one now.
      useKnownEncoder(settings, buffer.tool)
      buffer.capture.adjust({ settings, trackMask, keepMs: bufferSecond * 1000 })
    },
    forgetFailures: tools.startOver,
    // Without a buffer the call itself rejects. A clip that fails later is reported to the
    // callback as a replay with an error.
    async captureReplay({ fileName, pastDuration: pastMs, endedAgo: endedAgoMs = 0 }, done) {
      if (!buffer) throw recorderError('the replay buffer is not active', -1, 'NotActive')
      // The caller learns at once that the cut is taken; the file follows.
      const { capture, tool, rootFolder, spareFolder } = buffer
      // Without a spare folder both paths are the same, as record fills in the root folder.
      const [output, spare] = [join(rootFolder, `${fileName}.mp4`), join(spareFolder, `${fileName}.mp4`)]
      const save = saveReplay({ ffmpegPath: tool.path, capture, pastMs, endedAgoMs, output, spare }).catch(
        (error: Error): Replay => ({ error: error.message }),
      )
      saving.add(save)
      void answer(save, done)
    },
    getReplayState: async () => (buffer ? 'active' : 'stopped'),
    close: stopReplays,
  }
}

function meansOf(
  { version, ways, encoders }: RecorderTool,
  { videoEncoderSettings, audioSettings: { outputs = [], inputs = [] } }: CaptureSettings,
): RecordingMeans {
  return {
    mediaTool: version,
    way: ways[0]?.name ?? '',
    encoder: encoders.find(({ type }) => type === videoEncoderSettings.type)?.name ?? videoEncoderSettings.type,
    sounds: [...outputs, ...inputs].map(({ name }) => name),
  }
}

/**
 * Changes the given settings in place. If the tool lacks the encoder, the software encoder takes
 * over with the other values, but without the preset, which belonged to the former type.
 */
function useKnownEncoder(settings: CaptureSettings, { encoders }: RecorderTool) {
  const { type, preset: _, ...common } = settings.videoEncoderSettings
  if (!encoders.some((encoder) => encoder.type === type))
    settings.videoEncoderSettings = { ...common, type: SOFTWARE_ENCODER.type }
}

function recorderError(message: string, code: number, codeStr: string): RecorderError {
  return Object.assign(new Error(message), { code, codeStr })
}
