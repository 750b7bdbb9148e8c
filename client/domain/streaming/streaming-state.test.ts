/*
 * Tests the streaming store against a fake bridge and service, along with the advice for a status
 * of OBS. Most cases are about order: answers that come late, events that overtake a running read,
 * and updates that repeat. A fresh Pinia for each test makes the store start anew, and as it reads
 * the bridge when it is created, the bridge has to be faked before `useStreamingState` is called.
 */
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import type { ObsStatus } from '../../../shared/bridge/obs.ts'
import { initAnalytics } from '../../core/analytics/analytics.ts'
import { fakeBridge, fakeService } from '../../test/fakes.ts'
import { obsStatusView } from './obs-advice.ts'
import { useStreamingState } from './streaming-state.ts'

/**
 * For host calls whose answer doesn't matter: `keep` ignores undefined, so the refs stay at their
 * initial values.
 */
const nothing = async () => undefined

beforeEach(() => setActivePinia(createPinia()))

test.each([
  [undefined, undefined, 'off'],
  ['disabled', undefined, 'off'],
  ['connected', 'unreachable', 'connected'],
  ['auth-failed', 'unreachable', 'enterPassword'],
  ['disconnected', 'password-required', 'enterPassword'],
  ['disconnected', 'protocol', 'restartObs'],
  ['disconnected', undefined, 'openObs'],
] as const)('OBS that is %s with the problem %s: %s', (state, lastError, next) => {
  expect(obsStatusView(state && { state, ...(lastError && { lastError }) })).toBe(next)
})

test('a status of Twitch that arrives late is not shown to the next player', async () => {
  const answers: (() => void)[] = []
  // Both parts must exist, even if empty, or the store is unavailable and `refreshTwitch` returns
  // at once.
  fakeBridge({ obs: {}, vod: {} })
  fakeService({
    'GET /api/users/ada/integrations/twitch/status': { linked: true, twitchUsername: 'ada' },
    'GET /api/users/bo/integrations/twitch/status': { linked: false },
  })
  // Taken before the stub replaces it, so a request that was held back still reaches the fake
  // service.
  const { fetch } = globalThis
  vi.stubGlobal('fetch', async (...request: Parameters<typeof fetch>) => {
    // Each request waits until the test calls its entry in `answers`: index 0 is the one for ada,
    // index 1 the one for bo.
    await new Promise<void>((answer) => answers.push(answer))
    return fetch(...request)
  })
  const streaming = useStreamingState()
  void streaming.refreshTwitch('ada')
  void streaming.refreshTwitch('bo')
  await flushPromises()
  answers[0]?.()
  await flushPromises()
  // The answer for ada is dropped because bo is current by now, and loading stays true while the
  // request for bo is open.
  expect([streaming.twitch, streaming.twitchLoading]).toEqual([null, true])
  answers[1]?.()
  await flushPromises()
  expect([streaming.twitch, streaming.twitchLoading]).toEqual([{ linked: false }, false])
})

test('updates of recordings are listed together, and each import counts once', async () => {
  vi.useFakeTimers()
  const counted: object[] = []
  vi.stubGlobal('navigator', {
    sendBeacon: (_url: string, body: string) => counted.push(...JSON.parse(body).events),
  })
  initAnalytics({ projectKey: 'test', ingestionUrl: 'https://events.test' })
  const listed = { id: 'old', state: 'ready', moments: [], segments: [] }
  const list = vi.fn<() => Promise<object[]>>(async () => [listed])
  const listeners: ((vod: object) => void)[] = []
  const onSessionUpdated = vi.fn<(listener: (vod: object) => void) => void>((listener) => void listeners.push(listener))
  fakeBridge({
    obs: { onStatusChanged() {}, status: nothing, detect: nothing, getSettings: nothing },
    vod: {
      list,
      onSessionUpdated,
      onFoundRecordings() {},
      foundRecordings: nothing,
      getSettings: nothing,
      storageUsage: nothing,
    },
  })
  const streaming = useStreamingState()
  streaming.ensureSubscribed()
  // The second call must add no listener, which the count of 1 below confirms.
  streaming.ensureSubscribed()
  await streaming.refreshDesktop()
  // Only one of these three counts as an import: `old` was ready in the list already, and the
  // second `new` is in the set of imported ids. Each update starts the delay of 750 ms again.
  for (const id of ['old', 'new', 'new']) listeners[0]?.({ ...listed, id, twitchVideoId: 'v1' })
  await vi.advanceTimersByTimeAsync(749)
  // One millisecond before the delay ends, the only call of `list` is the one from
  // `refreshDesktop`.
  expect([listeners.length, list.mock.calls.length]).toEqual([1, 1])
  await vi.advanceTimersByTimeAsync(1)
  expect(list).toHaveBeenCalledTimes(2)
  await vi.advanceTimersByTimeAsync(3000)
  expect(counted).toMatchObject([
    { event: 'desktop_vod_imported', properties: { moments: 0, segments: 0, twitch: true } },
  ])
})

test('what the host tells while the page still reads the rest stays', async () => {
  let [tell, answer] = [(_found: object[]) => {}, (_vods: object[]) => {}]
  fakeBridge({
    obs: { onStatusChanged() {}, status: nothing, detect: nothing, getSettings: nothing },
    vod: {
      // Stays open until the test answers, which keeps `refreshDesktop` running.
      list: () => new Promise((resolve) => (answer = resolve)),
      onSessionUpdated() {},
      onFoundRecordings: (listener: typeof tell) => (tell = listener),
      foundRecordings: async () => [],
      getSettings: nothing,
      storageUsage: nothing,
    },
  })
  const streaming = useStreamingState()
  streaming.ensureSubscribed()
  const reading = streaming.refreshDesktop()
  await flushPromises()
  // The empty answer for found files is stored by now, while `list` is still open. If the refresh
  // stored its answers together at the end, that empty list would replace this file.
  tell([{ path: 'stream.mkv' }])
  answer([])
  await reading
  expect(streaming.found).toEqual([{ path: 'stream.mkv' }])
})

test('connecting OBS allows the capture of streams first', async () => {
  const calls: string[] = []
  const connected = { state: 'connected', streaming: true } as ObsStatus
  fakeBridge({
    vod: {},
    obs: {
      setSettings: async (patch: object) => (calls.push(JSON.stringify(patch)), patch),
      connect: async (explicit: object) => (calls.push(JSON.stringify(explicit)), connected),
      // A failed detection must not make connecting fail.
      detect: () => Promise.reject(new Error('refused')),
    },
  })
  const streaming = useStreamingState()
  await streaming.connectObs({ password: 'secret' })
  await streaming.connectObs()
  // The first call stores the patch as the settings, so the second finds capture enabled and goes
  // straight to connecting.
  expect(calls).toEqual(['{"captureEnabled":true}', '{"password":"secret"}', '{}'])
  expect([streaming.live, streaming.obsConnected]).toEqual([true, true])
})
