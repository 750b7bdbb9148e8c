/*
 * Follows the notification stream through refusals, silence, pages left and tabs hidden, with a
 * fake clock and a `fetch` that each test answers for itself. `listen` signs a player in and
 * starts the stream in a scope; `openStream` gives a body that the test can feed and end. Most
 * tests then move the clock and count attempts to connect, aborted signals or calls to catch up.
 * Each must call `stop` at its end, or its stream would go on reconnecting into the next test.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { useAppStatusStore } from '../../core/service/app-status.ts'
import { ask } from '../../core/service/ask.ts'
import { onReconnected } from '../../core/service/connection.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { fakeBridge, fakeService } from '../../test/fakes.ts'
import { useNotificationSse } from './event-stream.ts'
import { useNotificationStore } from './notification-store.ts'
import { onStreamEvent } from './stream-events.ts'

/** Follows the stream of a signed-in player; `answers` says what each attempt to connect gets. */
function listen(answer: (attempt: number, signal: AbortSignal) => Response | Promise<Response>) {
  vi.useFakeTimers()
  // Takes the random part out of the waits between attempts, so their times can be compared
  // exactly.
  vi.spyOn(Math, 'random').mockReturnValue(0)
  const player = { userId: 'u1', displayName: 'mirelle' }
  fakeService({
    'GET /api/users/authorized': player,
    'GET /api/notifications?filter=ALL': { items: [], unreadCount: 0 },
    'GET /api/config/DESKTOP_MIN_VERSION': { value: '3.0.0' },
  })
  // Has to come after `fakeService`, as all calls but those for the stream are passed on to the
  // `fetch` found here.
  const others = fetch
  const attempts: { at: number; lastEventId: string | null }[] = []
  vi.stubGlobal('fetch', (url: string, request: RequestInit) => {
    if (!url.includes('/events')) return others(url, request)
    const lastEventId = new Headers(request.headers).get('last-event-id')
    attempts.push({ at: Date.now() - start, lastEventId })
    return Promise.resolve(answer(attempts.length, request.signal as AbortSignal))
  })
  const start = Date.now()
  const session = useAuthenticationStore()
  session.token = 'token'
  session.currentUser = player
  // Stands in for a component: stopping the scope ends the watchers and, through them, the stream.
  const scope = effectScope()
  scope.run(useNotificationSse)
  return { attempts, stop: () => scope.stop() }
}

/** A stream that stays open; `send` gives it more text. */
function openStream() {
  // `start` runs while the stream is being constructed, so this is set before `send` or `end` can
  // be called.
  let controller: ReadableStreamDefaultController<Uint8Array>
  const body = new ReadableStream<Uint8Array>({ start: (given) => void (controller = given) })
  return {
    response: new Response(body),
    send: (text: string) => controller.enqueue(new TextEncoder().encode(text)),
    end: () => controller.close(),
  }
}

beforeEach(() => setActivePinia(createPinia()))

const comeBack = () => document.dispatchEvent(new Event('visibilitychange'))
/**
 * As long as the first wait before a new attempt, so a stream that broke is open again afterwards.
 */
const settle = () => vi.advanceTimersByTimeAsync(1000)

test('a refused stream is tried again, ever more slowly, until nobody listens', async () => {
  const { attempts, stop } = listen(() => new Response(null, { status: 503 }))
  await vi.advanceTimersByTimeAsync(100_000)
  // The waits double from 1 second to 16 and then stay at 30, so the ninth attempt would come only
  // at 121 seconds.
  expect(attempts.map(({ at }) => at / 1000)).toEqual([0, 1, 3, 7, 15, 31, 61, 91])
  stop()
  await vi.advanceTimersByTimeAsync(100_000)
  expect(attempts).toHaveLength(8)
})

test('news comes whole however it is cut up, and goes on where it broke off', async () => {
  const [first, second] = [openStream(), openStream()]
  const { attempts, stop } = listen((attempt) => (attempt === 1 ? first : second).response)
  await vi.advanceTimersByTimeAsync(0)
  first.send(': welcome\n\nid: n1\ndata: {"id":"n1","type":"POST_')
  // The first frame is whole only with this chunk. The last one is no JSON; it is logged and must
  // not break the stream.
  first.send('LIKED","title":"Tamsin liked it"}\n\nevent: version-floor\ndata: {"value":"99.0"}\n\ndata: broken\n\n')
  await vi.advanceTimersByTimeAsync(0)
  expect(useNotificationStore().items.map(({ title }) => title)).toEqual(['Tamsin liked it'])
  expect(useAppStatusStore().showVersionOverlay).toBe(true)

  first.end()
  await vi.advanceTimersByTimeAsync(1000)
  // The later frames had no id, so the new request still names `n1` as the last one received.
  expect(attempts.map(({ lastEventId }) => lastEventId)).toEqual([null, 'n1'])
  stop()
})

test('what browsers need does not lock out a desktop that has a floor of its own', async () => {
  fakeBridge()
  const stream = openStream()
  const { stop } = listen(() => stream.response)
  await vi.advanceTimersByTimeAsync(0)
  // On the desktop, a floor with a key only makes the app ask for its own, which the fake service
  // gives as 3.0.0.
  stream.send('event: version-floor\ndata: {"key":"FRONTEND_VERSION","value":"99.0.0"}\n\n')
  await vi.advanceTimersByTimeAsync(0)
  const status = useAppStatusStore()
  expect([status.requiredVersion, status.showVersionOverlay]).toEqual(['3.0.0', false])
  stop()
})

test('a stream that went quiet is given up for a new one', async () => {
  const { attempts, stop } = listen((_attempt, signal) => {
    const stream = openStream()
    // A body made by hand knows nothing of the request's signal, so it has to be closed when that
    // aborts.
    signal.addEventListener('abort', stream.end)
    return stream.response
  })
  await vi.advanceTimersByTimeAsync(80_000)
  expect(attempts).toHaveLength(1)
  // Silence is checked every 15 seconds and must exceed 90, so the stream is given up at 105
  // seconds and a new one opens at 106.
  await vi.advanceTimersByTimeAsync(27_000)
  expect(attempts).toHaveLength(2)
  stop()
})

/**
 * Answers with status 200, so only its content type tells it from a stream.
 */
const signInPage = () => new Response('<h1>Welcome</h1>', { headers: { 'content-type': 'text/html' } })

test('a web page in place of the stream is no return of the service', async () => {
  let isHotel = true
  const { stop } = listen(() => (isHotel ? signInPage() : openStream().response))
  const catchUp = vi.fn<() => void>()
  const stopListening = onReconnected(catchUp)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(catchUp).toHaveBeenCalledTimes(0)
  isHotel = false
  // The attempts at 0 to 31 seconds all met the page; the next is due at 61, within this time.
  await vi.advanceTimersByTimeAsync(31_000)
  expect(catchUp).toHaveBeenCalledTimes(1)
  stopListening()
  stop()
})

test.each(['player', 'visitor'])('what a %s could not read comes once the service answers again', async (who) => {
  const { stop } = listen(() => openStream().response)
  // Without a token the stream is closed, so only the repeated small question can find the service
  // again.
  if (who === 'visitor') useAuthenticationStore().token = ''
  await vi.advanceTimersByTimeAsync(0)
  const catchUp = vi.fn<() => void>()
  const stopListening = onReconnected(catchUp)
  const reachable = fetch
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')))
  // This failed read is what starts the asking, every 5 seconds until an answer comes.
  await ask('GET /api/config/:key', { key: 'FRONTEND_VERSION' }, { needs: {} }).catch(() => {})
  await vi.advanceTimersByTimeAsync(20_000)
  expect(catchUp).toHaveBeenCalledTimes(0)
  vi.stubGlobal('fetch', reachable)
  await vi.advanceTimersByTimeAsync(20_000)
  // A player's new stream tells of the return, for a visitor the answer itself does; either way
  // just once.
  expect(catchUp).toHaveBeenCalledTimes(1)
  stopListening()
  stop()
})

test('behind a proxy that holds streams back, the page reads its news by itself', async () => {
  const { stop } = listen(
    (_attempt, signal) =>
      new Promise((_, reject) => signal.addEventListener('abort', () => reject(new Error('aborted')))),
  )
  const catchUp = vi.fn<() => void>()
  const stopListening = onReconnected(catchUp)
  await vi.advanceTimersByTimeAsync(240_000)
  // No attempt ever opens, so each one that is given up makes the page read anew: the first at 105
  // seconds, the second, begun at 106, at 211.
  expect(catchUp).toHaveBeenCalledTimes(2)
  stopListening()
  stop()
})

test('a page that was left gives its connection back, and connects again when it returns', async () => {
  const signals: AbortSignal[] = []
  const { stop } = listen((_attempt, signal) => {
    signals.push(signal)
    return openStream().response
  })
  await vi.advanceTimersByTimeAsync(0)
  window.dispatchEvent(new Event('pagehide'))
  // No time passes in between: the connection has to be given back during the event itself, before
  // the page is frozen.
  expect(signals.map(({ aborted }) => aborted)).toEqual([true])
  comeBack()
  await vi.advanceTimersByTimeAsync(0)
  expect(signals.map(({ aborted }) => aborted)).toEqual([true, false])
  stop()
})

test('a tab that nobody sees gives its connection back once three others opened theirs', async () => {
  const signals: AbortSignal[] = []
  const { stop } = listen((_attempt, signal) => {
    signals.push(signal)
    return openStream().response
  })
  const isGivenUp = () => signals.map(({ aborted }) => aborted)
  // Needs the same name as the channel in the stream's code. It is an object of its own because a
  // channel doesn't hear its own messages.
  const otherTab = new BroadcastChannel('kestova-notification-streams')
  // Messages of a channel arrive in real time, which a fake clock doesn't move.
  vi.useRealTimers()
  const openThree = async () => {
    // oxlint-disable-next-line unicorn/require-post-message-target-origin -- a channel has none
    for (const _ of [1, 2, 3]) otherTab.postMessage('opened')
    await new Promise((resolve) => void setTimeout(resolve, 50))
  }
  await openThree()
  expect(isGivenUp()).toEqual([false])
  // What came while the tab was visible isn't counted, so it takes three more messages from here.
  const visibility = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden')
  await openThree()
  await vi.waitFor(() => expect(isGivenUp()).toEqual([true]))
  visibility.mockRestore()
  comeBack()
  await vi.waitFor(() => expect(isGivenUp()).toEqual([true, false]))
  otherTab.close()
  stop()
})

test('what was missed in a break is read anew once, and not at each return to the page', async () => {
  let isServiceUp = true
  let newest = openStream()
  // `newest` follows each reconnection, so that `end` breaks the stream in use and not an earlier
  // one.
  const { stop } = listen(() => (isServiceUp ? (newest = openStream()).response : new Response(null, { status: 503 })))
  const catchUp = vi.fn<() => void>()
  const stopListening = onStreamEvent('COOP_GAME_MATCHED', () => {}, catchUp)
  await settle()
  // Coming back opens a new stream, but no break was noted before it, so nothing counts as missed.
  comeBack()
  await settle()
  expect(catchUp).toHaveBeenCalledTimes(0)

  newest.end()
  await settle()
  expect(catchUp).toHaveBeenCalledTimes(1)

  isServiceUp = false
  newest.end()
  window.dispatchEvent(new Event('offline'))
  await settle()
  isServiceUp = true
  // Two signs of return come at once, and the minute after leaves room for retries; together they
  // may add only one reading.
  window.dispatchEvent(new Event('online'))
  comeBack()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(catchUp).toHaveBeenCalledTimes(2)
  stopListening()
  stop()
})
