/*
 * Mounts the component under fake timers with `load` stubbed, so that no video ever arrives, and
 * checks the retries and the limit on clips that load at once.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { clipWith } from '../../../features/captures/test-items.ts'
import VideoFrame from './VideoFrame.vue'

test.each([
  ['here', '/clips/a.mp4', 5000],
  ['in the cloud', '', 15_000],
])('a clip %s whose frame never comes is tried three times more', async (_, filePath, patienceMs) => {
  vi.useFakeTimers()
  const load = vi.spyOn(HTMLMediaElement.prototype, 'load').mockImplementation(() => {})
  load.mockClear()
  const frame = mount(VideoFrame, { props: { clip: clipWith({ filePath }), playing: false, atOnce: true } })
  // The pause grows by 500 ms with each retry.
  for (const pauseMs of [500, 1000, 1500]) {
    // Stops one millisecond short: a local clip is loaded again at 5000 + 500 ms, not at 5499.
    await vi.advanceTimersByTimeAsync(patienceMs + pauseMs - 1)
    const before = load.mock.calls.length
    await vi.advanceTimersByTimeAsync(1)
    expect(load.mock.calls.length).toBe(before + 1)
  }
  // Three reloads are spent, so this wait ends in giving up; only a new address brings the video
  // back.
  await vi.advanceTimersByTimeAsync(patienceMs)
  expect(frame.find('video').exists()).toBe(false)
  await frame.setProps({ clip: clipWith({ filePath, mediaUrl: '/media/new' }) })
  expect(frame.find('video').exists()).toBe(true)
  frame.unmount()
})

test('few clips load at once, and one that leaves makes room for the next', async () => {
  vi.useFakeTimers()
  vi.spyOn(HTMLMediaElement.prototype, 'load').mockImplementation(() => {})
  const frames = Array.from({ length: 5 }, (_, number) =>
    mount(VideoFrame, { props: { clip: clipWith({ mediaUrl: `/media/${number}` }), playing: false, atOnce: true } }),
  )
  await vi.advanceTimersByTimeAsync(0)
  const loading = () => frames.map((frame) => frame.find('video').exists())
  expect(loading()).toEqual([true, true, true, false, false])
  // Unmounting ends the first clip's turn, which passes to the fourth, while the fifth still
  // waits.
  frames.shift()?.unmount()
  await vi.advanceTimersByTimeAsync(0)
  expect(loading()).toEqual([true, true, true, false])
  // Turns are counted for the whole module, so they have to be given back.
  for (const frame of frames) frame.unmount()
})
