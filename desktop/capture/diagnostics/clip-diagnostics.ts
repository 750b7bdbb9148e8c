import { freeBytesOf } from '../../files/free-bytes.ts'
import type { ServiceApi } from '../../service/service-api.ts'
import { createFailureStore, type FailureStore } from './failure-store.ts'
import { captureConsole, createConsoleLogRing, type ConsoleLogRing } from './log-ring.ts'
import { redactLog } from './redact-log.ts'

const MAX_NOTE = 2_000
const SEND_TIMEOUT_MS = 20_000

/** How capturing was set up when a clip failed. */
export type FailureContext = Readonly<Record<string, unknown>>

interface SendResult {
  ok: boolean
  status: number
  message?: string
}

/** Keeps what went wrong with clips, and at a calm moment asks the player to send it. */
export interface ClipDiagnostics {
  readonly store: FailureStore
  readonly logRing: ConsoleLogRing
  /** Keeps a failure together with the state of the program. Never throws. */
  captureClipFailure(reason: string, detail: string | undefined, context: FailureContext): Promise<void>
  unsentCount(): number
  maybePrompt(gameDetected: boolean): void
  /** The page listens from now on, and may be asked again. */
  promptListenerAttached(): void
  send(note?: string): Promise<SendResult>
  dismiss(): Promise<void>
}

export interface ClipDiagnosticsOptions {
  userDataFolder: string
  appVersion: string
  /** Tells reports under the game platform's runtime from others. */
  runtime: 'platform' | 'desktop'
  service: Pick<ServiceApi, 'call'>
  hasAccount: () => boolean
  /** Whether the player can see the main window. */
  isWindowInView: () => boolean
  prompt: (failures: { count: number }) => void
  /** False leaves the console alone. */
  capturesConsole?: boolean
}

export function createClipDiagnostics(options: ClipDiagnosticsOptions): ClipDiagnostics {
  const { userDataFolder, appVersion, runtime, service, hasAccount, isWindowInView } = options
  const { prompt, capturesConsole = true } = options
  const logRing = createConsoleLogRing()
  if (capturesConsole) captureConsole(logRing)
  const store = createFailureStore({ folder: userDataFolder, appVersion })
  let prompted = false

  async function post(note: string | undefined): Promise<SendResult> {
    const records = store.unsent()
    const reports = records.map(({ sentAt: _, dismissedAt: __, ...report }) => report)
    const answer = await service.call(
      'POST /api/diagnostics/clip-failures',
      { body: { note: note?.trim().slice(0, MAX_NOTE) || undefined, reports } },
      { timeoutMs: SEND_TIMEOUT_MS },
    )
    if (!answer.ok) return answer
    await store.markSent(records.map(({ id }) => id))
    return { ok: true, status: answer.status }
  }

  return {
    store,
    logRing,
    async captureClipFailure(reason, detail, { clipsFolder, ...settings }) {
      try {
        const folder = typeof clipsFolder === 'string' && {
          clipsFolder: redactLog(clipsFolder),
          clipsFolderFreeBytes: freeBytesOf(clipsFolder),
        }
        const text = detail === undefined ? undefined : redactLog(detail)
        await store.record({ reason, detail: text, runtime, ...settings, ...folder }, logRing.snapshot())
      } catch (error) {
        console.warn('[diagnostics] could not record clip failure', error)
      }
    },
    unsentCount: () => store.unsent().length,
    maybePrompt(gameDetected) {
      if (prompted || gameDetected || !isWindowInView() || !hasAccount() || !store.hasPrompt()) return
      prompted = true
      prompt({ count: store.unsent().length })
    },
    promptListenerAttached() {
      prompted = false
    },
    async send(note) {
      prompted = false
      if (store.unsent().length === 0) return { ok: true, status: 200 }
      return post(note)
    },
    async dismiss() {
      prompted = false
      await store.dismissAll()
    },
  }
}
