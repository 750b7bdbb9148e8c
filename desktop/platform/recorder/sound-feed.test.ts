import { PassThrough } from 'node:stream'
import { expect, test, vi } from 'vitest'
import { FRAME_BYTES, SOUND_RATE } from './even-sound.ts'
import { feedSounds } from './sound-feed.ts'
import type { SoundStream, SoundSystem } from './sound-system.ts'

const BYTES_PER_MS = (SOUND_RATE / 1000) * FRAME_BYTES

test('a device that goes away leaves silence, and is heard again once it is back', () => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockReturnValue()
  let isThere = true
  function openStream(): SoundStream {
    let heardUntilMs = Date.now()
    return {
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
  const pipe = new PassThrough({ highWaterMark: 1e7 })
  const end = feedSounds(system, [pipe], [{ id: 'microphone', name: 'Microphone' }], Date.now())
  vi.advanceTimersByTime(2_000)
  isThere = false
  vi.advanceTimersByTime(3_000)
  isThere = true
  vi.advanceTimersByTime(3_000)
  end()
  vi.useRealTimers()

  const pcm = pipe.read() as Buffer
  const heardAt = [1_000, 3_500, 7_000].map((ms) => pcm[ms * BYTES_PER_MS])
  expect(heardAt).toEqual([7, 0, 7])
  expect(pcm.length / BYTES_PER_MS).toBeGreaterThan(7_900)
})
