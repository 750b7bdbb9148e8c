import type { VoiceClipStatus } from '../../shared/bridge/settings.ts'
import { messageOf } from '../../shared/message-of.ts'
import type { DeviceAccess } from '../runtime/runtime.ts'
import type { PhraseListeners, PhraseThread } from './phrase-thread.ts'

/** Saves a clip when the player says so, while a game is recorded. */
export interface VoiceClipListener {
  /** Does what the settings now ask, and tries again what has failed. */
  refresh(): void
  /** Whether a game is being recorded. */
  setArmed(isArmed: boolean): void
  status(): VoiceClipStatus
  stop(): void
}

export interface VoiceClipOptions {
  /** Whether the player wants to be listened to. */
  wanted(): boolean
  /** Whether this machine cannot run the models yet. */
  lacksRuntime(): boolean
  /** Makes the models ready; fails when it cannot. */
  ensureFiles(): Promise<void>
  /** What the system lets programs do. */
  microphoneAccess(): Promise<DeviceAccess>
  /** The id of the microphone that the player has chosen; empty for the usual one. */
  microphone(): string
  /** Its name. */
  microphoneLabel(): Promise<string>
  startListener(listeners: PhraseListeners): PhraseThread
  /** Opens the page that hears the microphone. */
  openWindow(microphoneLabel: string, listeners: MicrophoneListeners): { close(): void }
  /** The phrase was heard. */
  onDetected(): void
  onStatus(status: VoiceClipStatus): void
}

export interface MicrophoneListeners {
  /** The page hears the microphone of this name. */
  pageReady(label: string): void
  /** `reason` is the name of the error. */
  pageFailed(reason: string, detail?: string): void
  /** 16-bit samples, 16,000 a second. */
  audio(samples: Int16Array): void
}

/** What listens during one game; steps of one that has ended do nothing any more. */
interface Session {
  microphone: string
  detector?: PhraseThread
  window?: { close(): void }
}

/** How soon a microphone that was heard in this game, and has been unplugged, is looked for again. */
const LOOK_AGAIN_MS = 30_000
const REFUSALS = new Set(['NotAllowedError', 'SecurityError'])
const log = (message: string) => console.log(`[voice-clip] ${message}`)

export function createVoiceClipListener(options: VoiceClipOptions): VoiceClipListener {
  const { wanted } = options
  let isArmed = false
  let status: VoiceClipStatus = 'off'
  let hasFiles = false
  let checkingFiles: Promise<boolean> | undefined
  let session: Session | undefined
  let wasHeard = false

  function setStatus(next: VoiceClipStatus) {
    if (next === status) return
    status = next
    options.onStatus(next)
  }

  function endSession() {
    const { window, detector } = session ?? {}
    session = undefined
    window?.close()
    detector?.stop()
  }

  async function checkFiles() {
    if (hasFiles) return true
    checkingFiles ??= options
      .ensureFiles()
      .then(() => true)
      .catch((error: unknown) => {
        log(`models not downloaded: ${messageOf(error)}`)
        return false
      })
      .finally(() => (checkingFiles = undefined))
    hasFiles = await checkingFiles
    return hasFiles
  }

  /** Fetches the models ahead of the first game. */
  async function prepare() {
    if (options.lacksRuntime()) return setStatus('runtime-missing')
    if (!hasFiles) setStatus('preparing')
    const areReady = await checkFiles()
    if (!isArmed && wanted()) setStatus(areReady ? 'waiting' : 'unavailable')
  }

  async function findObstacle(): Promise<VoiceClipStatus | undefined> {
    if (options.lacksRuntime()) return 'runtime-missing'
    if (!(await checkFiles())) return 'unavailable'
    return (await options.microphoneAccess()) === 'denied' ? 'microphone-denied' : undefined
  }

  async function listen() {
    const own: Session = { microphone: options.microphone() }
    session = own
    const isOver = () => session !== own
    function fail(next: VoiceClipStatus, message?: string) {
      if (isOver()) return
      if (message) log(message)
      endSession()
      setStatus(next)
    }

    setStatus('preparing')
    const obstacle = await findObstacle()
    if (obstacle) return fail(obstacle)
    const label = await options.microphoneLabel().catch(() => '')
    if (isOver()) return

    let isDetectorReady = false
    const detector = options.startListener({
      onReady: () => (isDetectorReady = true),
      onDetected(score) {
        if (isOver()) return
        log(`heard the phrase (score ${score.toFixed(2)})`)
        options.onDetected()
      },
      onError(message) {
        hasFiles = false // a model may have been damaged
        fail('unavailable', `listener failed: ${message}`)
      },
    })
    own.detector = detector
    own.window = options.openWindow(label, {
      pageReady(used) {
        if (isOver()) return
        log(`listening on ${used || 'the default microphone'}`)
        wasHeard = true
        setStatus('listening')
      },
      pageFailed(reason, detail) {
        const why = `microphone page failed: ${reason}${detail ? ` (${detail})` : ''}`
        if (isOver()) return
        fail(REFUSALS.has(reason) ? 'microphone-denied' : 'unavailable', why)
        if (wasHeard) setTimeout(() => wasHeard && !session && refresh(), LOOK_AGAIN_MS).unref()
      },
      audio(samples) {
        if (isDetectorReady && !isOver()) detector.audio(samples)
      },
    })
  }

  function refresh() {
    if (!wanted()) {
      endSession()
      setStatus('off')
    } else if (!isArmed) {
      endSession()
      void prepare()
    } else if (session?.microphone !== options.microphone()) {
      endSession()
      void listen()
    }
  }

  return {
    refresh,
    setArmed(next) {
      if (next === isArmed) return
      isArmed = next
      wasHeard = false
      refresh()
    },
    status: () => status,
    stop() {
      isArmed = false
      wasHeard = false
      endSession()
    },
  }
}
