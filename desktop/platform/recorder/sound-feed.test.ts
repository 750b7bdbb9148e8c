/*
 * Runs the sound feeds against made-up sound systems on a faked clock and checks the bytes that
 * reach the pipes. Sound is read on the feeds' interval, so nothing is heard until a test moves
 * the clock.
 */
import { PassThrough } from 'node:stream'
import { expect, test, vi } from 'vitest'
import { FRAME_BYTES, SOUND_RATE, USUAL_FORMAT } from './even-sound.ts'
import { createSoundFeeds } from './sound-feed.ts'
import type { SoundStream, SoundSystem } from './sound-system.ts'

const BYTES_PER_MS = (SOUND_RATE / 1000) * FRAME_BYTES

test('a device that goes away leaves silence, and is heard again once it is back', () => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockReturnValue()
  let isThere = true
  function openStream(): SoundStream {
    // Each stream counts from its own opening, so one opened after the gap doesn't deliver the
    // missing seconds as sound.
    let heardUntilMs = Date.now()
    return {
      format: USUAL_FORMAT,
      read() {
        if (!isThere) throw new Error('it has gone')
        const atMs = heardUntilMs
        heardUntilMs = Date.now()
        return [{ atMs, pcm: Buffer.alloc((heardUntilMs - atMs) * BYTES_PER_MS, 7) }]
      },
      close() {},
    }
  }
  const system: SoundSystem = {
    listDevices: async () => ({ inputs: [], outputs: [] }),
    deviceOf: ({ id }) => id,
    openStream,
  }
  // Nothing reads this pipe until the end, so its buffer has to hold all eight seconds.
  const pipe = new PassThrough({ highWaterMark: 1e7 })
  const feeds = createSoundFeeds(system)
  feeds.hear([{ id: 'microphone', name: 'Microphone' }])
  const end = feeds.give([pipe], Date.now(), () => {})
  vi.advanceTimersByTime(2_000)
  isThere = false
  vi.advanceTimersByTime(3_000)
  isThere = true
  vi.advanceTimersByTime(3_000)
  end()
  vi.useRealTimers()

  const pcm = pipe.read() as Buffer
  // The device is gone from 2,000 to 5,000 ms and is looked for once a second, so 3,500 falls into
  // the silence and 7,000 after the return.
  const heardAt = [1_000, 3_500, 7_000].map((ms) => pcm[ms * BYTES_PER_MS])
  expect(heardAt).toEqual([7, 0, 7])
  expect(pcm.length / BYTES_PER_MS).toBeGreaterThan(7_900)
})

test('what a device gives in another format by now waits for a tool that can read it', () => {
  vi.useFakeTimers()
  const own = { name: 'f32le', rate: 16_000, channels: 1 } as const
  const system: SoundSystem = {
    listDevices: async () => ({ inputs: [], outputs: [] }),
    deviceOf: ({ id }) => id,
    openStream: () => ({ format: own, read: () => [{ atMs: Date.now(), pcm: Buffer.alloc(4, 7) }], close() {} }),
  }
  const feeds = createSoundFeeds(system)
  const headset = [{ id: 'headset', name: 'Headset' }]
  const formats = [feeds.hear(headset)]
  const pipes = [new PassThrough(), new PassThrough()]
  // The read at 50 ms opens the device, finds a format unlike the first pipe's and takes nothing.
  // Hearing the same source again keeps its open stream, and the read at 100 ms gives the four
  // bytes to the second pipe.
  const end = feeds.give(pipes.slice(0, 1), Date.now(), () => {
    end()
    formats.push(feeds.hear(headset))
    feeds.give(pipes.slice(1), Date.now(), () => {})
  })
  vi.advanceTimersByTime(100)
  vi.useRealTimers()
  expect(formats).toEqual([[USUAL_FORMAT], [own]])
  expect(pipes.map((pipe) => pipe.read() as Buffer | null)).toEqual([null, Buffer.alloc(4, 7)])
})
