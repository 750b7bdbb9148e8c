import type { Writable } from 'node:stream'

export const SOUND_RATE = 48_000
/** Two channels of 16 bits. */
export const FRAME_BYTES = 4

export interface HeardSound {
  /** When it began, on the wall clock. */
  atMs: number
  pcm: Buffer
}

export interface EvenSound {
  add(heard: HeardSound): void
  /** An output that plays nothing says nothing either: what is overdue is taken for silence. */
  fillSilence(): void
}

const OVERDUE_MS = 300
/** Clocks and packets are never quite even, least of all those of virtual microphones; a smaller gap or overlap is none. */
const UNEVEN_FRAMES = SOUND_RATE / 20
const FRAMES_PER_MS = SOUND_RATE / 1000

const silence = (frames: number) => Buffer.alloc(Math.max(0, frames) * FRAME_BYTES)

/** Makes one sound without gaps out of packets that have times; it begins at `fromMs`. */
export function createEvenSound(pipe: Writable, fromMs: number): EvenSound {
  let frames = 0
  pipe.on('error', () => {}) // the tool has ended, which is noticed elsewhere

  function write(pcm: Buffer) {
    frames += pcm.length / FRAME_BYTES
    if (pcm.length > 0) pipe.write(pcm)
  }
  const placeOf = (ms: number) => Math.round((ms - fromMs) * FRAMES_PER_MS)

  return {
    add({ atMs, pcm }: HeardSound) {
      const gap = placeOf(atMs) - frames
      if (gap > UNEVEN_FRAMES) write(silence(gap))
      write(gap < -UNEVEN_FRAMES ? pcm.subarray(-gap * FRAME_BYTES) : pcm)
    },
    fillSilence: () => write(silence(placeOf(Date.now() - OVERDUE_MS) - frames)),
  }
}
