import { Transform } from 'node:stream'
import { at, createTwiddles, fftInPlace } from './fft.ts'

/** Samples of one analysis frame; frames overlap by half. */
const FRAME = 1024
const HOP = FRAME / 2
const BINS = HOP + 1
const OVER_SUBTRACTION = 2
const GAIN_FLOOR = 0.03
const POWER_GUARD = 1e-20

const TWIDDLES = createTwiddles(FRAME)
/** Square-root Hann: applied before and after, overlapping frames add up to the signal again. */
const WINDOW = Float64Array.from({ length: FRAME }, (_, t) =>
  Math.sqrt(0.5 - 0.5 * Math.cos((2 * Math.PI * t) / FRAME)),
)

interface Spectrum {
  re: Float64Array
  im: Float64Array
  /** The microphone's power in each bin, neighbouring bins included. */
  micPower: Float64Array
}

const newSpectrum = (): Spectrum => ({
  re: new Float64Array(FRAME),
  im: new Float64Array(FRAME),
  micPower: new Float64Array(BINS),
})

/** One channel of the mix, and the microphone's sound in it. Its buffers serve for all frames, as there are many. */
class Channel {
  #signal = new Float64Array(FRAME)
  #mic = new Float64Array(FRAME)
  #fill = HOP
  #re = new Float64Array(FRAME)
  #im = new Float64Array(FRAME)
  #power = new Float64Array(BINS)
  #free = newSpectrum()
  #waiting: Spectrum | undefined
  #lastPower = new Float64Array(BINS)
  #overlap = new Float64Array(FRAME)
  #ready = new Float64Array(HOP)

  /** Gives half a frame of output when one is ready; it is good until the next one. */
  feed(signal: number, mic: number): Float64Array | undefined {
    this.#signal[this.#fill] = signal
    this.#mic[this.#fill] = mic
    if (++this.#fill < FRAME) return undefined
    const spectrum = this.#free
    const waiting = this.#waiting
    this.#analyse(spectrum)
    this.#waiting = spectrum
    this.#free = waiting ?? newSpectrum()
    return waiting && this.#synthesise(waiting, spectrum.micPower)
  }

  /** The output of the last frame, which has no next one to look at. */
  finish(): Float64Array | undefined {
    return this.#waiting && this.#synthesise(this.#waiting)
  }

  #analyse(spectrum: Spectrum) {
    const re = this.#re
    const im = this.#im
    const power = this.#power
    // One transform does both: the signal is the real part, the microphone the imaginary one.
    for (let t = 0; t < FRAME; t++) {
      re[t] = at(this.#signal, t) * at(WINDOW, t)
      im[t] = at(this.#mic, t) * at(WINDOW, t)
    }
    fftInPlace(re, im, TWIDDLES, false)

    for (let k = 0; k < BINS; k++) {
      const mirror = (FRAME - k) % FRAME
      spectrum.re[k] = (at(re, k) + at(re, mirror)) / 2
      spectrum.im[k] = (at(im, k) - at(im, mirror)) / 2
      power[k] = ((at(im, k) + at(im, mirror)) ** 2 + (at(re, mirror) - at(re, k)) ** 2) / 4
    }
    for (let k = 0; k < BINS; k++) spectrum.micPower[k] = Math.max(at(power, k), at(power, k - 1), at(power, k + 1))
    this.#signal.copyWithin(0, HOP)
    this.#mic.copyWithin(0, HOP)
    this.#fill = HOP
  }

  #synthesise({ re, im, micPower }: Spectrum, nextPower?: Float64Array) {
    for (let k = 0; k < BINS; k++) {
      const mic = Math.max(at(this.#lastPower, k), at(micPower, k), nextPower ? at(nextPower, k) : 0)
      const power = at(re, k) ** 2 + at(im, k) ** 2 + POWER_GUARD
      const gain = Math.min(1, Math.max(GAIN_FLOOR, 1 - (OVER_SUBTRACTION * mic) / power))
      re[k] = at(re, k) * gain
      im[k] = at(im, k) * gain
      if (k === 0 || k === HOP) continue
      re[FRAME - k] = at(re, k)
      im[FRAME - k] = -at(im, k)
    }
    this.#lastPower.set(micPower)
    fftInPlace(re, im, TWIDDLES, true)

    const overlap = this.#overlap
    for (let t = 0; t < FRAME; t++) overlap[t] = at(overlap, t) + (at(re, t) / FRAME) * at(WINDOW, t)
    for (let t = 0; t < HOP; t++) this.#ready[t] = at(overlap, t)
    overlap.copyWithin(0, HOP).fill(0, HOP)
    return this.#ready
  }
}

/**
 * Takes the player's voice out of a game's sound. Fed with frames of four samples (mix left and right, microphone left
 * and right), it gives the clean mix in frames of two, exactly as many as went in.
 */
export class MicSuppressor {
  #delta: number
  #channels = [new Channel(), new Channel()] as const
  /** The half frame of silence before the first sample. */
  #toDrop = HOP
  #received = 0
  #emitted = 0
  #isFlushed = false

  /** The delta is the change of the microphone's gain in the mix: -1 takes out one that was mixed at full gain. */
  constructor(delta: number) {
    this.#delta = delta
  }

  push(samples: Float32Array): Float32Array {
    if (this.#isFlushed) throw new Error('the suppressor was already flushed')
    const frames = Math.floor(samples.length / 4)
    this.#received += frames
    return this.#feed(frames, samples)
  }

  flush(): Float32Array {
    if (this.#isFlushed) return new Float32Array()
    this.#isFlushed = true
    const missing = this.#received - this.#emitted
    const silence = (Math.ceil(this.#received / HOP) + 1) * HOP - this.#received
    const rest = this.#feed(silence)
    const [left, right] = this.#channels.map((channel) => channel.finish())
    const last = left && right ? this.#interleave(left, right) : new Float32Array()
    return joinSamples([rest, last]).slice(0, missing * 2)
  }

  #feed(frames: number, samples: Float32Array = new Float32Array()) {
    const ready: Float32Array[] = []
    const [left, right] = this.#channels
    for (let i = 0; i < frames * 4; i += 4) {
      const micLeft = at(samples, i + 2)
      const micRight = at(samples, i + 3)
      const leftHalf = left.feed(at(samples, i) + this.#delta * micLeft, micLeft)
      const rightHalf = right.feed(at(samples, i + 1) + this.#delta * micRight, micRight)
      if (leftHalf && rightHalf) ready.push(this.#interleave(leftHalf, rightHalf))
    }
    return joinSamples(ready)
  }

  #interleave(left: Float64Array, right: Float64Array) {
    const skipped = this.#toDrop
    this.#toDrop = 0
    const stereo = new Float32Array((left.length - skipped) * 2)
    for (let i = 0; i < left.length - skipped; i++) {
      stereo[i * 2] = at(left, i + skipped)
      stereo[i * 2 + 1] = at(right, i + skipped)
    }
    this.#emitted += left.length - skipped
    return stereo
  }
}

function joinSamples(parts: readonly Float32Array[]) {
  const joined = new Float32Array(parts.reduce((length, part) => length + part.length, 0))
  let position = 0
  for (const part of parts) {
    joined.set(part, position)
    position += part.length
  }
  return joined
}

const INPUT_FRAME_BYTES = 16

const toBytes = ({ buffer, byteOffset, byteLength }: Float32Array) => Buffer.from(buffer, byteOffset, byteLength)

/** The suppressor as a stream of raw 32-bit float samples. */
export function micSuppressStream(delta: number): Transform {
  const suppressor = new MicSuppressor(delta)
  let carried = Buffer.alloc(0)
  return new Transform({
    transform(chunk: Buffer, _encoding, done) {
      const bytes = Buffer.concat([carried, chunk])
      const whole = bytes.length - (bytes.length % INPUT_FRAME_BYTES)
      carried = bytes.subarray(whole)
      try {
        // The copy starts where 32-bit numbers may start.
        done(null, toBytes(suppressor.push(new Float32Array(Uint8Array.from(bytes.subarray(0, whole)).buffer))))
      } catch (error) {
        done(error as Error)
      }
    },
    flush(done) {
      done(null, toBytes(suppressor.flush()))
    },
  })
}
