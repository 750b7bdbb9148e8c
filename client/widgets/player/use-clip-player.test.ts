/*
 * Checks `useClipPlayer` against a fake video element, and `formatClipTime` with plain numbers.
 * `film` builds the video, whose position and events the test controls, and `open` runs the
 * composable on it in an effect scope that `close` stops. The player learns about the video only
 * through its events and about its options through watchers, so a test has to fire the event, or
 * wait for the watchers, before it looks at the result.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick, ref, shallowRef } from 'vue'
import { mayResume } from '../../core/desktop/media-suspender.ts'
import { formatClipTime } from './format-clip-time.ts'
import { useClipPlayer, type ClipPlayerOptions } from './use-clip-player.ts'

// `useClipPlayer` asks for its store as soon as it is called, and outside of an app it finds only
// the Pinia that was made active here.
beforeEach(() => setActivePinia(createPinia()))

/** A fake video whose time the test sets. */
function film({ refuses = false } = {}) {
  const video = document.createElement('video')
  let isPaused = true
  const change = (paused: boolean) => {
    // A repeated pause or play fires no event, as in a browser; otherwise each extra `pause()`
    // would flush the watch time again.
    if (paused === isPaused) return
    isPaused = paused
    video.dispatchEvent(new Event(paused ? 'pause' : 'play'))
  }
  // `paused` stays configurable because the test for expired addresses redefines it. The length of
  // 30 seconds is the basis for the fractions and limits below.
  Object.defineProperties(video, { paused: { get: () => isPaused, configurable: true }, duration: { value: 30 } })
  video.play = async () => {
    if (refuses) throw new DOMException('not without a click', 'NotAllowedError')
    change(false)
  }
  video.pause = () => change(true)
  video.load = vi.fn<() => void>()
  const showUntil = (sec: number) => {
    // The position must change before the event, because the player reads it only when
    // `timeupdate` fires.
    video.currentTime = sec
    video.dispatchEvent(new Event('timeupdate'))
  }
  return { video, showUntil }
}

function open(video: HTMLVideoElement, options?: ClipPlayerOptions) {
  const element = shallowRef<HTMLVideoElement | null>(video)
  // Stands in for a component's scope: stopping it runs `onScopeDispose`, which stores the
  // position and unloads the video.
  const scope = effectScope()
  const player = scope.run(() => useClipPlayer(element, options))
  if (!player) throw new Error('no player')
  return { player, element, close: () => scope.stop() }
}

test('a clip plays while it is the active one, unless the player has paused it', async () => {
  const isActive = ref(false)
  const { video } = film()
  const { player } = open(video, { active: () => isActive.value })
  const activate = async (active: boolean) => {
    isActive.value = active
    await nextTick()
    return !video.paused
  }
  expect([player.isPaused, mayResume(video)]).toEqual([true, false])
  expect([await activate(true), await activate(false), await activate(true)]).toEqual([true, false, true])
  // Pausing by hand sets `isPausedByHand`, which `followActive` checks, so the clip doesn't start
  // when it becomes active again.
  await player.togglePlay()
  expect([await activate(false), await activate(true)]).toEqual([false, false])
})

test.each([true, false])(
  'an opened clip waits for a click if the system asks for reduced motion: %s',
  async (isStill) => {
    const { matches: _, ...query } = window.matchMedia('')
    vi.spyOn(window, 'matchMedia').mockReturnValue({ ...query, matches: isStill } as MediaQueryList)
    const { video } = film()
    const { player } = open(video)
    await player.playOpened()
    // Without `active`, `isPaused` begins as false. `playOpened` therefore has to set it to true
    // when it leaves the clip alone, or the controls would show a playing clip.
    expect([video.paused, player.isPaused]).toEqual([isStill, isStill])
    await player.play()
    expect([video.paused, player.isPaused]).toEqual([false, false])
  },
)

test('a clip paused by the player stays paused at the same place when another element shows it', async () => {
  // Both players get this same object, which is all that connects them. `close` writes second 12
  // into it, and the second player reads that when it binds its element.
  const memory = { sec: 0, isPausedByHand: false }
  const options = { active: () => true, memory }
  const first = film()
  const { player, close } = open(first.video, options)
  await vi.waitFor(() => expect(first.video.paused).toBe(false))
  first.showUntil(12)
  await player.togglePlay()
  close()

  const second = film()
  const again = open(second.video, options).player
  await nextTick()
  expect([second.video.currentTime, second.video.paused]).toEqual([12, true])
  await again.togglePlay()
  expect([second.video.paused, memory.isPausedByHand]).toEqual([false, false])
})

test('if the browser refuses to play, the clip is paused, without an error', async () => {
  const { player } = open(film({ refuses: true }).video)
  await player.play()
  // No `pause` event comes when `play()` is refused, so `tryToPlay` has to copy the element's
  // state itself.
  expect(player.isPaused).toBe(true)
})

test('a video that failed to load is loaded again when it should play', async () => {
  const { video } = film()
  const { player } = open(video)
  await player.play()
  expect(video.load).not.toHaveBeenCalled()
  // No `error` event is fired here, so the reload comes from `start`. There is no `renew`, so it
  // gets no address and calls `load()`.
  Object.defineProperty(video, 'error', { value: { code: 4 } })
  await player.play()
  expect(video.load).toHaveBeenCalledOnce()
})

test.each([
  ['plays on', true],
  ['stays paused', false],
])('a clip whose address has expired gets a new one once, and %s at the same second', async (_case, isPlaying) => {
  const renew = vi.fn<() => Promise<string>>(async () => 'https://files.test/new.mp4')
  const { video, showUntil } = film()
  // With `autoplay` off, becoming active starts nothing, so the play calls counted below can only
  // come from `onError`.
  const { player } = open(video, { renew, active: () => true, autoplay: () => false })
  await player.play()
  showUntil(12)
  if (!isPlaying) await player.togglePlay()
  const fail = async () => {
    // The browser pauses a clip that fails, and tells so only afterwards.
    Object.defineProperty(video, 'paused', { value: true, configurable: true })
    video.dispatchEvent(new Event('error'))
    // A timer runs after the pending promise steps, so the new address, the reload and the retry
    // are through by then.
    await new Promise((later) => setTimeout(later))
  }
  const play = vi.spyOn(video, 'play')
  await fail()
  // This failure comes within `BROKEN_AGAIN_MS` of the reload, so `onError` only pauses and
  // doesn't ask for another address.
  await fail()
  expect([video.src, video.currentTime, play.mock.calls.length]).toEqual([
    'https://files.test/new.mp4',
    12,
    Number(isPlaying),
  ])
  expect(renew).toHaveBeenCalledOnce()
})

test('of many jumps at once, only the first and the last reach the browser', () => {
  const { video, showUntil } = film()
  const { player } = open(video)
  player.seekTo(5)
  Object.defineProperty(video, 'seeking', { value: true })
  player.seekTo(10)
  // While the element is seeking, 10 and then 20 only replace `nextSec`. The `timeupdate` at 5
  // must not move the shown time back from 20, and `seeked` then sends the last target to the
  // element.
  player.seekTo(20)
  showUntil(5)
  expect([video.currentTime, player.currentTime]).toEqual([5, 20])
  video.dispatchEvent(new Event('seeked'))
  expect(video.currentTime).toBe(20)
})

test('an element that is replaced unloads its video, and the new one takes over', async () => {
  const [first, second] = [film().video, film().video]
  first.src = 'blob:first'
  const { player, element, close } = open(first)
  element.value = second
  await nextTick()
  expect([first.hasAttribute('src'), first.load]).toEqual([
    false,
    expect.toSatisfy((load) => load.mock.calls.length > 0),
  ])
  player.seekToFraction(0.5)
  // Half of 30 seconds is 15. The percentage is right before any `timeupdate`, because `seekTo`
  // sets the shown time itself.
  expect([second.currentTime, player.playedPct]).toEqual([15, 50])
  close()
  expect(second.load).toHaveBeenCalled()
})

test.each<[string, times: number[], reported: number | undefined]>([
  ['two and a half seconds', [0, 1, 2, 2.5], 2500],
  ['less than a second', [0, 0.9], undefined],
  ['a jump forward in between', [0, 1, 11, 12], 2000],
  ['a second round', [29, 30, 0, 1], 2000],
])('watch time of %s', async (_case, times, reported) => {
  const reportWatch = vi.fn<(id: string, type: string, milliseconds: number) => void>()
  const { video, showUntil } = film()
  const { player } = open(video, { watch: () => ({ entityId: 'p1', entityType: 'POST' }), reportWatch })
  await player.play()
  // The first update only sets the starting point. In the jump case, the steps are 1, 10 and 1
  // seconds; the 10 exceeds the longest step, which leaves 2000 ms. In the second round, the step
  // from 30 to 0 is negative and is left out.
  times.forEach(showUntil)
  video.pause()
  expect(reportWatch.mock.calls).toEqual(reported ? [['p1', 'POST', reported]] : [])
})

test.each([
  [7.9, 750, '0:07 / 12:30'],
  [0, 3725, '0:00 / 62:05'],
  [-1, Number.NaN, '0:00 / 0:00'],
])('the times %s and %s', (time, duration, text) => {
  expect(formatClipTime(time, duration)).toBe(text)
})
