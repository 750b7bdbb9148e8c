import type {
  ObsConnectRequest,
  ObsEncoderSwitch,
  ObsHealthWarning,
  ObsProblem,
  ObsStatus,
  StreamCaptureSettings,
} from '../../../shared/bridge/obs.ts'
import { messageOf } from '../../../shared/message-of.ts'
import { createNews, type Listen } from '../../../shared/news.ts'
import type { SystemTexts } from '../../texts/system-texts.ts'
import type { StreamSource } from '../stream-events.ts'
import { createBroadcast } from './broadcast.ts'
import type { BroadcastMemory } from './broadcast-memory.ts'
import { createObsClient, type ObsClient, ObsConnectError, type ObsConnectFailure } from './obs-client.ts'
import { type ObsConnection, type ObsCredentialStore, resolveObsConnection } from './obs-credentials.ts'
import type { ObsWebSocketConfig } from './obs-settings.ts'
import { createObsStatusBoard } from './obs-status.ts'
import { createRecordingSetup, type RecordingSetup } from './recording-setup.ts'

const RETRY_MS = 5000
const MAX_BACK_OFF_MS = 30_000
/** Until OBS's own settings allow a connection. */
const SETTINGS_RETRY_MS = 30_000

/** The one link to OBS on this machine. While stream capture is on it keeps itself connected. */
export interface ObsBridge extends StreamSource {
  /** Connects if capture is on. Nobody has to wait for that. */
  start(): void
  /** Answers once the attempt is over. */
  connect(explicit?: ObsConnectRequest): Promise<ObsStatus>
  /** Stays away until `connect`, or until capture is switched on. */
  disconnect(how?: { forget?: boolean }): ObsStatus
  /** The player has changed what is captured. */
  settingsChanged(): void
  /** Lets OBS record what it streams instead of encoding twice. */
  useStreamEncoder(): Promise<ObsEncoderSwitch>
  onStatusChanged: Listen<ObsStatus>
  onHealthWarning: Listen<ObsHealthWarning>
  stop(): void
}

export interface ObsBridgeOptions {
  settings: () => StreamCaptureSettings
  readConfig: () => ObsWebSocketConfig
  credentials: ObsCredentialStore
  memory: BroadcastMemory
  texts: () => Pick<SystemTexts, 'obsWarnings'>
}

export function createObsBridge({ settings, readConfig, credentials, memory, texts }: ObsBridgeOptions): ObsBridge {
  const status = createObsStatusBoard()
  status.change({ recordDirectory: memory.current.recordDirectory })
  const broadcast = createBroadcast({ status, settings, memory })
  const warnings = createNews<ObsHealthWarning>()
  let client: ObsClient | undefined
  let setup: RecordingSetup | undefined
  let retry: NodeJS.Timeout | undefined
  let protocolFailures = 0
  /** The player has disconnected, or the program is ending: no new attempts. */
  let staysAway = false

  const setState = (state: ObsStatus['state'], lastError?: ObsProblem) => status.change({ state, lastError })

  /** OBS can't be reached: what was running at the last contact counts as ended. */
  function missed(state: 'disconnected' | 'auth-failed', problem: ObsProblem) {
    setState(state, problem)
    broadcast.tellUnseen()
  }

  function retryIn(delayMs: number) {
    clearTimeout(retry)
    if (!staysAway && settings().captureEnabled) retry = setTimeout(() => void attempt(), delayMs)
  }

  const retryAfter = (failure: ObsConnectFailure) =>
    retryIn(failure === 'protocol' ? Math.min(RETRY_MS * 2 ** protocolFailures++, MAX_BACK_OFF_MS) : RETRY_MS)

  function hangUp() {
    clearTimeout(retry)
    client?.close()
    client = undefined
    setup = undefined
    broadcast.lose()
  }

  function lost(failure: ObsConnectFailure, code: number) {
    hangUp()
    if (!settings().captureEnabled) return setState('disabled')
    if (failure === 'auth') return setState('auth-failed', 'auth-failed')
    console.log(`[obs] OBS connection closed (${code}); will retry`)
    setState('disconnected', 'unreachable')
    retryAfter(failure)
  }

  /** The player may have set another password in OBS since the last one was stored. */
  async function refused({ port, password }: ObsConnection) {
    console.warn('[obs] OBS rejected the password')
    const current = readConfig().password
    if (current !== null && current !== password) return attempt({ port, password: current })
    missed('auth-failed', 'auth-failed')
  }

  /** OBS may have got another port since the last one was stored. */
  function portNow(tried: ObsConnection) {
    const config = readConfig()
    return !tried.remember && config.enabled && config.port !== tried.port ? config.port : undefined
  }

  async function readRecordDirectory(from: ObsClient) {
    try {
      const { recordDirectory } = await from.call('GetRecordDirectory')
      status.change({ recordDirectory })
      broadcast.remember()
    } catch (error) {
      if (from.isOpen) console.warn(`[obs] GetRecordDirectory failed: ${messageOf(error)}`)
    }
  }

  /** Follows OBS from here on. The connection is kept even if OBS doesn't answer what it is doing. */
  async function takeOver(next: ObsClient): Promise<ObsProblem | undefined> {
    const ownSetup = createRecordingSetup({ client: next, status, settings, warn: warnings.tell, texts })
    setup = ownSetup
    next.on('CurrentProfileChanged', () => {
      ownSetup.profileChanged()
      void readRecordDirectory(next)
    })
    broadcast.follow({ client: next, setup: ownSetup })
    try {
      const { obsVersion } = await next.call('GetVersion')
      status.change({ obsVersion })
      await readRecordDirectory(next)
      await broadcast.adoptOutputs(next)
      return undefined
    } catch (error) {
      if (next.isOpen) console.warn(`[obs] reading OBS state failed: ${messageOf(error)}`)
      return 'request-failed'
    }
  }

  async function remember({ port, password }: ObsConnection, from: ObsClient) {
    if (password === null) return
    await credentials.prepare()
    if (client !== from) return // the player may have told Kestova to forget it
    credentials.store({ port, password })
    status.change({ credentialsStored: credentials.read() !== undefined })
  }

  /** An attempt counts for as long as its client is the current one. */
  async function attempt(explicit: ObsConnectRequest = {}): Promise<void> {
    hangUp()
    const choice = resolveObsConnection(explicit, credentials.read(), readConfig())
    if ('problem' in choice) {
      status.change({ port: null })
      missed('disconnected', choice.problem)
      return retryIn(SETTINGS_RETRY_MS)
    }
    const { port, password } = choice
    status.change({ port, state: 'connecting', lastError: undefined })
    const next = createObsClient({ port, password, onLost: lost })
    client = next
    try {
      const websocketVersion = await next.connect()
      if (client !== next) return
      status.change({ websocketVersion })
    } catch (error) {
      if (client !== next) return
      client = undefined
      const failure = error instanceof ObsConnectError ? error.kind : 'socket'
      if (failure === 'auth') return refused(choice)
      const otherPort = failure === 'socket' ? portNow(choice) : undefined
      if (otherPort !== undefined) return attempt({ port: otherPort })
      missed('disconnected', failure === 'protocol' ? 'protocol' : 'unreachable')
      return retryAfter(failure)
    }
    protocolFailures = 0
    if (choice.remember) void remember(choice, next)
    const problem = await takeOver(next)
    if (client !== next) return
    console.log(`[obs] connected to OBS ${status.current.obsVersion ?? ''} on :${port}`)
    setState('connected', problem)
  }

  async function connectFirst() {
    const stored = await credentials.open() // a keyring may have to ask its user first
    status.change({ credentialsStored: stored !== undefined })
    if (settings().captureEnabled && status.current.state === 'disabled' && !staysAway) await attempt()
  }

  return {
    status: () => status.current,
    start: () => void connectFirst(),
    async connect(explicit) {
      staysAway = false
      protocolFailures = 0
      await attempt(explicit)
      return status.current
    },
    disconnect({ forget = false } = {}) {
      staysAway = true
      hangUp()
      if (forget) {
        credentials.clear()
        status.change({ credentialsStored: false })
      }
      status.change({ port: null })
      setState(settings().captureEnabled ? 'disconnected' : 'disabled')
      return status.current
    },
    settingsChanged() {
      const { state } = status.current
      if (!settings().captureEnabled) {
        hangUp()
        setState('disabled')
      } else if (state === 'disabled' || (staysAway && state !== 'connecting')) {
        staysAway = false
        void attempt()
      }
    },
    async useStreamEncoder() {
      const answer =
        setup && status.current.state === 'connected'
          ? await setup.useStreamEncoder()
          : ({ ok: false, reason: 'not-connected' } as const)
      return { ...answer, status: status.current }
    },
    onStatusChanged: status.onChanged,
    onHealthWarning: warnings.listen,
    onStreamStarted: broadcast.onStreamStarted,
    onStreamStopped: broadcast.onStreamStopped,
    onRecordingFinished: broadcast.onRecordingFinished,
    onCameraChanged: broadcast.onCameraChanged,
    /** Tells nothing more: whoever listened may be gone. */
    stop() {
      broadcast.remember()
      staysAway = true
      clearTimeout(retry)
      client?.close()
      client = undefined
    },
  }
}
