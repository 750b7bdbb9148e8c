import { createEventHook, useEventListener, useThrottleFn, useTimeoutPoll } from '@vueuse/core'
import { onScopeDispose, ref, watch } from 'vue'
import { isDesktop, isPhone } from '../../core/build.ts'
import { useConfig } from '../../core/config.ts'
import { useAppStatusStore } from '../../core/service/app-status.ts'
import { getAppConfigData } from '../../core/service/config-api.ts'
import { catchUp, noteBreak, noteReturn, onReconnected } from '../../core/service/connection.ts'
import { failureText, httpStatusOf, isWebPage, onUnanswered } from '../../core/service/http.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { useConnectionStore } from '../connections/connection-store.ts'
import { readEventFrames, type EventFrame } from './event-frames.ts'
import { useNotificationStore, type StreamEvent } from './notification-store.ts'
import { announceStreamEvent } from './stream-events.ts'

const FIRST_RETRY_MS = 1000
const LONGEST_RETRY_MS = 30_000
const RETRY_JITTER_MS = 3000
/** A stream that held this long was a good one. Others are opened ever more slowly, as each makes the page read anew. */
const STEADY_MS = 30_000
const IDLE_LIMIT_MS = 90_000
const ASK_AGAIN_MS = 5000
/** A read that never gets an answer must not make the page read everything anew without end. */
const SUSPICION_PAUSE_MS = 60_000
const IDLE_CHECK_MS = 15_000
/** Browsers allow six connections to one address; each open tab holds one for its stream, and pages need the others. */
const MOST_OTHER_STREAMS = 3

const opened = createEventHook<void>()
/** Called when a new stream has opened. News from before that was missed. */
export const onStreamOpen = opened.on

/** The player for whom this phone has been registered already. */
let phoneKnownFor: string | undefined

function clientQuery(userId: string): string {
  if (isDesktop()) return '?client=desktop'
  return isPhone() && phoneKnownFor !== userId ? '?client=mobile' : ''
}

interface StreamOptions {
  userId: string
  onFrame(frame: EventFrame): void
}

/** Holds one stream open until its signal aborts; whatever breaks it, it comes back. */
function holdStream({ userId, onFrame }: StreamOptions, ended: AbortSignal) {
  let lastEventId = ''
  let retryMs = FIRST_RETRY_MS

  async function read(attempt: AbortController) {
    let lastActivity = Date.now()
    let openedAt = Infinity
    const watchdog = setInterval(() => {
      const quietMs = Date.now() - lastActivity
      if (quietMs <= IDLE_LIMIT_MS) return
      console.warn('Notification stream went quiet; reconnecting', quietMs)
      attempt.abort()
      // Some proxies hold a stream back for ever, while all other calls work.
      if (openedAt === Infinity) catchUp()
    }, IDLE_CHECK_MS)
    try {
      const query = clientQuery(userId)
      const response = await fetch(`${useConfig().serviceUrl}/api/notifications/events${query}`, {
        headers: {
          Authorization: `Bearer ${useAuthenticationStore().token}`,
          Accept: 'text/event-stream',
          ...(lastEventId && { 'Last-Event-ID': lastEventId }),
        },
        signal: attempt.signal,
      })
      // An ordinary call renews the token, which opens a new stream, or finds that the session has ended.
      if (response.status === 401) void useAuthenticationStore().refreshCurrentUser()
      if (isWebPage(response)) throw new Error('a web page answered in place of the service')
      if (!response.ok || !response.body) throw new Error(`the service answered ${response.status}`)
      if (query === '?client=mobile') phoneKnownFor = userId
      openedAt = Date.now()
      void opened.trigger()
      noteReturn()
      for await (const frame of readEventFrames(response.body, () => (lastActivity = Date.now()))) {
        if (frame.id) lastEventId = frame.id
        if (frame.data) onFrame(frame)
      }
    } finally {
      clearInterval(watchdog)
      if (Date.now() - openedAt >= STEADY_MS) retryMs = FIRST_RETRY_MS
      // After sleep of the computer or the tab, the stream may have died long ago without an error. News may have been
      // missed.
      if (Date.now() - lastActivity > IDLE_LIMIT_MS) noteBreak()
    }
  }

  async function connect() {
    const attempt = new AbortController()
    const abort = () => attempt.abort()
    ended.addEventListener('abort', abort)
    // A broken stream is nothing to tell the player of: it comes back.
    await read(attempt).catch((error: unknown) => {
      if (!attempt.signal.aborted) console.warn('Notification stream broke; reconnecting', failureText(error))
    })
    attempt.abort()
    ended.removeEventListener('abort', abort)
    if (ended.aborted) return
    noteBreak()
    const timer = setTimeout(connect, retryMs + Math.random() * RETRY_JITTER_MS)
    ended.addEventListener('abort', () => clearTimeout(timer), { once: true })
    retryMs = Math.min(retryMs * 2, LONGEST_RETRY_MS)
  }

  void connect()
}

/** Calls `giveUp` in a hidden tab when several other tabs have opened streams, so that connections stay free. */
function yieldToOtherTabs(giveUp: () => void, ended: AbortSignal) {
  const tabs = new BroadcastChannel('kestova-notification-streams')
  let others = 0
  tabs.addEventListener('message', () => {
    if (document.visibilityState === 'hidden' && ++others === MOST_OTHER_STREAMS) giveUp()
  })
  // oxlint-disable-next-line unicorn/require-post-message-target-origin -- such a channel reaches this site alone
  tabs.postMessage('opened')
  ended.addEventListener('abort', () => tabs.close())
}

function parse<Body>(text: string, failure: string): Body | undefined {
  try {
    return JSON.parse(text) as Body
  } catch (error) {
    console.error(failure, error)
    return undefined
  }
}

function applyFloor(entry: { key?: string; value?: string | null }) {
  const status = useAppStatusStore()
  // The desktop's own floor goes before everybody's, and is nothing to a browser.
  if (isDesktop() && entry.key !== undefined) void status.checkAppStatus()
  else if (entry.key !== 'DESKTOP_MIN_VERSION') status.applyFloorChange(entry)
}

function handleFrame({ name, data }: EventFrame) {
  if (name === 'version-floor') {
    const entry = parse<{ key?: string; value?: string | null }>(data, 'Failed to parse version floor SSE event')
    if (entry) applyFloor(entry)
    return
  }
  const event = parse<StreamEvent>(data, 'Failed to parse notification SSE event')
  if (event) announceStreamEvent(event)
}

const isServiceUp = () =>
  getAppConfigData('FRONTEND_VERSION').then(
    () => true,
    (error: unknown) => (httpStatusOf(error) ?? 500) < 500,
  )

/** Brings the signed-in player's news while they happen, for as long as the calling scope lives. */
export function useNotificationSse() {
  const session = useAuthenticationStore()
  const notifications = useNotificationStore()
  const restarts = ref(0)

  watch(
    [() => session.currentUser?.userId, () => session.token, restarts] as const,
    ([userId, token], _before, onCleanup) => {
      if (!userId || !token) return
      const run = new AbortController()
      onCleanup(() => run.abort())
      // Browsers keep pages that were left in memory, with their connections, of which they allow only six. So the
      // stream is closed, and opened again when the player comes back.
      const leave = () => {
        noteBreak()
        run.abort()
      }
      window.addEventListener('pagehide', leave, { signal: run.signal })
      yieldToOtherTabs(leave, run.signal)
      holdStream({ userId, onFrame: handleFrame }, run.signal)
    },
    { immediate: true },
  )

  onReconnected(() => session.token && notifications.fetchFirstPage())

  const restart = () => restarts.value++
  // What was missed is read anew once the new stream hears what comes after it; without a player there is none.
  const comeBack = () => (session.currentUser && session.token ? restart() : noteReturn())
  useEventListener(window, 'online', comeBack)
  // Visitors have no stream, and a player's may have outlived what broke the read. So a small question tells when the
  // service can be reached again, and what has failed is read once more.
  const asking = useTimeoutPoll(
    async () => {
      if (!(await isServiceUp())) return
      asking.pause()
      noteBreak()
      comeBack()
    },
    ASK_AGAIN_MS,
    { immediate: false, immediateCallback: false },
  )
  onUnanswered(useThrottleFn(asking.resume, SUSPICION_PAUSE_MS))
  function onVisible() {
    if (document.visibilityState !== 'visible' || !session.token) return
    void useConnectionStore().fetchPendingIncomingCount()
    void notifications.fetchFirstPage()
    restart()
  }
  document.addEventListener('resume', restart)
  document.addEventListener('visibilitychange', onVisible)
  onScopeDispose(() => {
    document.removeEventListener('resume', restart)
    document.removeEventListener('visibilitychange', onVisible)
  })
}
