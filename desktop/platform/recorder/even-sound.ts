import type { Writable } from 'node:stream'

/** Sound without a header. */
export interface SoundFormat {
  /** What the media tool calls it. */
  name: keyof typeof SAMPLE_BYTES
  rate: number
  channels: number
}

const SAMPLE_BYTES = { s16le: 2, s24le: 3, s32le: 4, f32le: 4 }
export const frameBytesOf = ({ name, channels }: SoundFormat) => SAMPLE_BYTES[name] * channels

/** What sound servers make of whatever a device gives. */
export const USUAL_FORMAT = { name: 's16le', rate: 48_000, channels: 2 } satisfies SoundFormat
export const SOUND_RATE = USUAL_FORMAT.rate
export const FRAME_BYTES = frameBytesOf(USUAL_FORMAT)

export interface HeardSound {
  /** When it began, on the wall clock. */
  atMs: number
  pcm: Buffer
}

export interface EvenSound {
  readonly format: SoundFormat
  add(heard: HeardSound): void
  /**
   * An output that plays nothing sends no packets. Fills such gaps with silence: up to what may still arrive late, or,
   * when nothing may follow, up to now.
   */
  fillSilence(of: { mayFollow: boolean }): void
}

const OVERDUE_MS = 300
/**
 * Smaller gaps and overlaps are ignored, because the times of packets are never exact, especially those of virtual
 * microphones.
 */
const UNEVEN_MS = 50
/**
 * A longer gap can only come from a change of the clock, as after sleep. It isn't filled, as the recording begins anew.
 */
const MOST_SILENCE_MS = 600_000

/** Makes one sound without gaps out of packets that have times; it begins at `fromMs`. */
export function createEvenSound(pipe: Writable, fromMs: number, format: SoundFormat = USUAL_FORMAT): EvenSound {
  const bytes = frameBytesOf(format)
  const framesIn = (ms: number) => Math.round((ms * format.rate) / 1000)
  let frames = 0
  pipe.on('error', () => {}) // the tool has ended, which is noticed elsewhere

  function write(pcm: Buffer) {
    frames += pcm.length / bytes
    if (pcm.length > 0) pipe.write(pcm)
  }

  function writeSilence(length: number) {
    if (length > 0 && length < framesIn(MOST_SILENCE_MS)) write(Buffer.alloc(length * bytes))
  }

  return {
    format,
    add({ atMs, pcm }) {
      const gap = framesIn(atMs - fromMs) - frames
      if (gap > framesIn(UNEVEN_MS)) writeSilence(gap)
      write(gap < -framesIn(UNEVEN_MS) ? pcm.subarray(-gap * bytes) : pcm)
    },
    fillSilence({ mayFollow }) {
      writeSilence(framesIn(Date.now() - (mayFollow ? OVERDUE_MS : 0) - fromMs) - frames)
    },
  }
}
