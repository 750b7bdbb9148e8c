/*
 * Tests when the listener opens and closes its microphone page and its thread, and which status it
 * reports. Both are replaced by records that the tests read, and the tests call the listeners
 * themselves to play the part of the page and the worker. Most steps of the listener are
 * asynchronous, so a test waits for `settled` before it looks.
 */
import { setTimeout as delay } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import type { PhraseListeners } from './phrase-thread.ts'
import { createVoiceClipListener, type MicrophoneListeners, type VoiceClipOptions } from './voice-clip.ts'

/**
 * An immediate runs only after the promises that are already resolved have been worked through,
 * which is enough for fakes that answer at once.
 */
const settled = () => new Promise<void>((resolve) => void setImmediate(resolve))

/**
 * By default nothing stands in the way: wanted, models there, microphone not denied. A test
 * overrides just what it is about.
 */
function createListener(options: Partial<VoiceClipOptions> = {}) {
  const threads: { listeners: PhraseListeners; heard: number; stopped: boolean }[] = []
  const pages: { label: string; listeners: MicrophoneListeners; closed: boolean }[] = []
  const statuses: string[] = []
  const onDetected = vi.fn<() => void>()
  const listener = createVoiceClipListener({
    wanted: () => true,
    lacksRuntime: () => false,
    ensureFiles: async () => {},
    microphoneAccess: async () => 'unknown',
    microphone: () => '',
    microphoneLabel: async () => 'Headset',
    startListener(listeners) {
      const thread = { listeners, heard: 0, stopped: false }
      threads.push(thread)
      return { audio: (samples) => void (thread.heard += samples.length), stop: () => void (thread.stopped = true) }
    },
    openWindow(label, listeners) {
      const page = { label, listeners, closed: false }
      pages.push(page)
      return { close: () => void (page.closed = true) }
    },
    onDetected,
    onStatus: (status) => statuses.push(status),
    ...options,
  })
  return { listener, threads, pages, statuses, onDetected }
}

/** A listener that hears its player. */
async function listen(options?: Partial<VoiceClipOptions>) {
  const all = createListener(options)
  all.listener.setArmed(true)
  await settled()
  const [thread, page] = [all.threads[0], all.pages[0]]
  if (!thread || !page) throw new Error('nothing listens')
  page.listeners.audio(new Int16Array(5)) // before the models are loaded
  thread.listeners.onReady()
  page.listeners.pageReady('Headset')
  page.listeners.audio(new Int16Array(7))
  return { ...all, thread, page }
}

test('a machine that cannot run the models yet says so, and listens once it can', async () => {
  let lacksRuntime = true
  const { listener, statuses, pages } = createListener({ lacksRuntime: () => lacksRuntime })
  listener.refresh()
  listener.setArmed(true)
  await settled()
  // The first status comes from `refresh` before any game, the other two from the attempt to
  // listen.
  expect([statuses, pages.length]).toEqual([['runtime-missing', 'preparing', 'runtime-missing'], 0])
  lacksRuntime = false
  // Arming what is armed already does nothing, so it has to be disarmed in between.
  listener.setArmed(false)
  listener.setArmed(true)
  await settled()
  expect(pages.length).toBe(1)
})

test('it listens while a game is recorded, and to nothing of a window that has gone', async () => {
  const { listener, thread, page, statuses, onDetected } = await listen()
  // The five samples from before the models were ready are dropped, so 7 and not 12.
  expect([page.label, thread.heard, listener.status()]).toEqual(['Headset', 7, 'listening'])
  thread.listeners.onDetected(0.9)
  expect(onDetected).toHaveBeenCalledOnce()

  listener.setArmed(false)
  await settled()
  expect([page.closed, thread.stopped]).toEqual([true, true])
  // Late calls from the ended session must change neither the count nor the status.
  thread.listeners.onDetected(0.9)
  page.listeners.pageReady('Headset')
  page.listeners.pageFailed('NotAllowedError')
  expect(onDetected).toHaveBeenCalledOnce()
  expect(statuses).toEqual(['preparing', 'listening', 'waiting'])
})

test('switched off, it stops at once', async () => {
  let isWanted = true
  const { listener, page } = await listen({ wanted: () => isWanted })
  isWanted = false
  listener.refresh()
  // No `settled` before this: closing must not wait for anything.
  expect([listener.status(), page.closed]).toEqual(['off', true])
})

test('another microphone is listened to as soon as it is chosen', async () => {
  let microphone = 'a'
  const { listener, page, pages } = await listen({
    microphone: () => microphone,
    microphoneLabel: async () => microphone,
  })
  // With the same microphone, a refresh leaves the running session alone.
  listener.refresh()
  expect(page.closed).toBe(false)
  microphone = 'b'
  listener.refresh()
  await settled()
  expect([page.closed, pages.map(({ label }) => label)]).toEqual([true, ['a', 'b']])
})

test.each([
  ['NotAllowedError', 'microphone-denied'],
  ['SecurityError', 'microphone-denied'],
  ['NotFoundError', 'unavailable'],
])('a page that fails with %s makes it %s, until it is asked again', async (reason, status) => {
  const { listener, thread, page, pages } = await listen()
  page.listeners.pageFailed(reason, 'why')
  expect([listener.status(), thread.stopped, page.closed]).toEqual([status, true, true])
  // The failure ended the session, so a refresh begins another, though still armed and with the
  // same microphone.
  listener.refresh()
  await settled()
  expect(pages).toHaveLength(2)
})

test('a microphone that is unplugged in a game is heard again once it is back', async () => {
  // Only `setTimeout` is faked, since `settled` needs the real `setImmediate`.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  try {
    const { listener, page, pages } = await listen()
    page.listeners.pageFailed('NotFoundError')
    // The new pages never report that they are ready. That the first one was heard in this game is
    // enough to keep looking.
    for (const found of [2, 3]) {
      vi.runAllTimers()
      await settled()
      expect(pages).toHaveLength(found)
      pages.at(-1)?.listeners.pageFailed('NotFoundError')
    }
    // The third failure has left a timer waiting; the end of the game must make it do nothing.
    listener.setArmed(false)
    vi.runAllTimers()
    await settled()
    expect(pages).toHaveLength(3)
  } finally {
    // Otherwise the fake clock would stay for the tests that follow.
    vi.useRealTimers()
  }
})

test('a refused microphone is not opened', async () => {
  const { listener, pages } = createListener({ microphoneAccess: async () => 'denied' })
  listener.setArmed(true)
  await settled()
  expect([listener.status(), pages]).toEqual(['microphone-denied', []])
})

test('models are fetched ahead of the first game, once for all who wait, and again after a failure', async () => {
  const ensureFiles = vi.fn<() => Promise<void>>(async () => {}).mockRejectedValueOnce(new Error('offline'))
  const { listener, statuses } = createListener({ ensureFiles })
  listener.refresh()
  // Comes while the first fetch is under way and shares it, so the failure counts as one call.
  listener.refresh()
  await settled()
  listener.refresh()
  await settled()
  expect(statuses).toEqual(['preparing', 'unavailable', 'preparing', 'waiting'])
  // One call that failed and one that worked.
  expect(ensureFiles).toHaveBeenCalledTimes(2)
})

test('a game that ends and begins anew while the models come is listened to once', async () => {
  const { listener, pages } = createListener({ ensureFiles: () => delay(20) })
  // All three fall within the 20 ms of one fetch. When it ends, the first session finds that it
  // has been replaced and opens no page.
  for (const isArmed of [true, false, true]) listener.setArmed(isArmed)
  await vi.waitUntil(() => pages.length > 0)
  // Gives a second page, if there were one, the time to appear.
  await settled()
  expect(pages).toHaveLength(1)
})
