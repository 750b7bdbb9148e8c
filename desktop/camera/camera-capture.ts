import { messageOf } from '../../shared/message-of.ts'
import type { SystemServices } from '../runtime/runtime.ts'
import { type CaptureWindow, openCaptureWindow } from './capture-window.ts'
import type { Footage } from './footage.ts'

/** Keeps the player's camera recorded while a game is. */
export interface CameraCapture {
  /** Does what the settings now ask. */
  refresh(): void
  /** A game is recorded from now on, or no longer. */
  noteRecorderArmed(armed: boolean): void
  /** The name of the camera that is being recorded; empty for none. */
  capturingCamera(): string
  /**
   * Whether the recording has the player's voice. While nothing is recorded: whether the footage that is kept may have
   * it.
   */
  hearsMicrophone(): boolean
  /** Why nothing is recorded although it should be. */
  lastFailure(): CameraFailure | undefined
  /** Waits a moment for what the camera has recorded up to a time. */
  waitForFootage(untilMs: number): Promise<void>
  /** Keeps the camera recording until a task that needs the newest footage is done, even if the game ends. */
  whileAttaching<T>(task: () => Promise<T>): Promise<T>
  /** Ends the recording for good and forgets what it recorded, but for what clips still wait for. */
  stop(): Promise<void>
}

interface CameraFailure {
  reason: string
  detail?: string | undefined
  atMs: number
}

interface CapturedCamera {
  deviceId: string
  label: string
}

export interface CaptureSettings {
  get(name: 'facecamEnabled' | 'recordMicrophoneAudio'): boolean
  get(name: 'facecamDeviceId' | 'facecamDeviceLabel'): string
  get(name: 'microphoneDeviceId'): string | undefined
  get(name: 'facecamCapturedCamera'): CapturedCamera | undefined
  noteCapturedCamera(camera: CapturedCamera): Promise<void>
}

export interface CameraCaptureOptions extends Pick<SystemServices, 'deviceAccess'> {
  surroundings: Parameters<typeof openCaptureWindow>[0]
  settings: CaptureSettings
  footage: Footage
  /** The name of the microphone that the player has chosen. */
  microphoneLabel(): Promise<string | undefined>
  /** Called when `lastFailure` has changed. */
  onFailureChanged?(): void
}

const SWEEP_MS = 60_000
/** The camera goes on this long after the game's buffer has stopped, as that may start again at once. */
const DISARM_MS = 10_000
const START_MS = 15_000
const FOOTAGE_MS = 3000
/** The program does not wait longer for its services to end. */
const LAST_FOOTAGE_MS = 700
/** A camera that has failed, or is gone, may be there again. */
const RETRY_MS = 60_000

/** One recording, from the wish for it to its end. */
interface Recording {
  /** What it was started for; other settings need another one. */
  key: string
  /** Missing while it is about to open. */
  window?: CaptureWindow
  startWatch?: NodeJS.Timeout
  camera: string
  hearsMicrophone: boolean
}

export function createCameraCapture(options: CameraCaptureOptions): CameraCapture {
  const { surroundings, settings, footage, deviceAccess } = options
  let recording: Recording | undefined
  let failure: CameraFailure | undefined
  let isGameRecorded = false
  let isStopped = false
  let attaching = 0
  /** The kept footage may have the player's voice. True at first, because of what a crashed run may have left. */
  let hasVoice = true
  let disarming: NodeJS.Timeout | undefined
  let retrying: NodeJS.Timeout | undefined
  let sweeping: NodeJS.Timeout | undefined

  function end(why?: string) {
    const ending = recording
    recording = undefined
    clearTimeout(ending?.startWatch)
    if (ending?.window && why) console.log(`[facecam] ${why}`)
    return ending?.window?.close()
  }

  /** The failure is remembered until the camera is recorded again. */
  function setFailure(next: CameraFailure | undefined) {
    if (failure === next) return
    failure = next
    options.onFailureChanged?.()
  }

  function fail(reason: string, warning: string, detail?: string) {
    console.warn(`[facecam] ${warning}`, { reason, detail })
    void end()
    clearTimeout(retrying)
    retrying = setTimeout(refresh, RETRY_MS).unref()
    setFailure({ reason, detail, atMs: Date.now() })
  }

  function forget() {
    hasVoice = false
    return footage.clearRest()
  }

  const keyOf = () =>
    JSON.stringify([
      settings.get('facecamDeviceId'),
      settings.get('facecamDeviceLabel'),
      settings.get('recordMicrophoneAudio') && ['microphone', settings.get('microphoneDeviceId')],
    ])

  /**
   * The player has switched the camera off. All footage is deleted at once, except what clips that are being saved
   * still need.
   */
  async function switchOff() {
    if (footage.isOwed()) await waitForFootage(Date.now(), LAST_FOOTAGE_MS)
    if (settings.get('facecamEnabled')) return // it is on again
    void end('capture stopped')
    void forget()
  }

  const sweep = () => (settings.get('facecamEnabled') ? void footage.sweep() : refresh())

  function refresh() {
    if (isStopped) return
    const isEnabled = settings.get('facecamEnabled')
    if (isEnabled || footage.isOwed()) sweeping ??= setInterval(sweep, SWEEP_MS).unref()
    else {
      clearInterval(sweeping)
      sweeping = undefined
    }
    if (!isEnabled) {
      setFailure(undefined)
      void switchOff()
      return
    }
    if (hasVoice && !settings.get('recordMicrophoneAudio')) {
      void end()
      void forget()
    }
    void footage.sweep()
    if (!isGameRecorded) {
      if (attaching === 0) void end('capture paused until a game is captured')
      return
    }
    const key = keyOf()
    if (recording?.key === key) return
    void end()
    void start({ key, camera: '', hearsMicrophone: false })
  }

  async function start(next: Recording) {
    recording = next
    try {
      if ((await deviceAccess('camera')) === 'denied') {
        if (recording === next) fail('os-camera-denied', 'the operating system refused the camera')
        return
      }
      const microphone = settings.get('recordMicrophoneAudio') && (await mayHear())
      const microphoneLabel = microphone ? await options.microphoneLabel().catch(() => undefined) : undefined
      await footage.prepare()
      if (recording !== next) return // the settings have changed meanwhile
      open(next, { microphone, microphoneLabel: microphoneLabel ?? '' })
    } catch (error) {
      if (recording === next) fail('open-failed', 'could not start capture', messageOf(error))
    }
  }

  async function mayHear() {
    const isAllowed = (await deviceAccess('microphone')) !== 'denied'
    if (!isAllowed)
      console.warn(
        '[facecam] the operating system refused the microphone; the camera will be placed by the clock alone',
      )
    return isAllowed
  }

  function open(own: Recording, voice: { microphone: boolean; microphoneLabel: string }) {
    const deviceId = settings.get('facecamDeviceId')
    const requested = settings.get('facecamDeviceLabel')
    own.startWatch = setTimeout(
      () => fail('capture-never-started', 'the capture window never reported the camera recording; closing it'),
      START_MS,
    ).unref()
    own.window = openCaptureWindow(
      surroundings,
      { deviceId, deviceLabel: requested, ...voice },
      {
        onPiece: (piece) =>
          footage.add(piece).catch((error: unknown) => console.warn('[facecam] could not write a segment', error)),
        onReady(label, microphone) {
          clearTimeout(own.startWatch)
          setFailure(undefined)
          own.camera = label
          own.hearsMicrophone = microphone !== ''
          hasVoice ||= own.hearsMicrophone
          console.log('[facecam] capturing', {
            label,
            microphone: microphone || 'none — the camera will be placed by the clock alone',
          })
          if (requested === '' || requested === label) remember({ deviceId, label })
          else console.warn('[facecam] the chosen camera was not found; recording another', { requested, label })
        },
        onFailed: (reason, detail) => fail(reason, 'capture failed', detail),
        onGone: () => fail('window-gone', 'the capture window is gone'),
      },
    )
  }

  function remember(camera: CapturedCamera) {
    const known = settings.get('facecamCapturedCamera')
    if (camera.label === '' || (known?.deviceId === camera.deviceId && known.label === camera.label)) return
    settings
      .noteCapturedCamera(camera)
      .catch((error: unknown) => console.warn('[facecam] could not remember the camera', error))
  }

  async function waitForFootage(untilMs: number, longestMs = FOOTAGE_MS) {
    if (footage.has(untilMs) || !recording?.window) return
    recording.window.flush()
    await footage.arrival(untilMs, longestMs)
  }

  function setGameRecorded(isRecorded: boolean) {
    if (isRecorded === isGameRecorded) return
    isGameRecorded = isRecorded
    refresh()
  }

  return {
    refresh,
    noteRecorderArmed(armed) {
      clearTimeout(disarming)
      if (armed) setGameRecorded(true)
      else disarming = setTimeout(setGameRecorded, DISARM_MS, false).unref()
    },
    capturingCamera: () => recording?.camera ?? '',
    hearsMicrophone: () => recording?.hearsMicrophone ?? (hasVoice && settings.get('recordMicrophoneAudio')),
    lastFailure: () => failure,
    waitForFootage,
    async whileAttaching(task) {
      attaching += 1
      try {
        return await task()
      } finally {
        attaching -= 1
        if (attaching === 0 && !isGameRecorded) refresh()
      }
    },
    async stop() {
      isStopped = true
      clearTimeout(disarming)
      clearTimeout(retrying)
      clearInterval(sweeping)
      if (footage.isOwed()) await waitForFootage(Date.now(), LAST_FOOTAGE_MS)
      await Promise.all([end(), forget()])
    },
  }
}
