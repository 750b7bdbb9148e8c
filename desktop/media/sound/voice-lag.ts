import { at, createTwiddles, fftInPlace } from './fft.ts'

/** How much later one recording has the same sound than another. */
export interface VoiceLag {
  lagSec: number
  /** 0 to 1: how far the best match stands out from the next. */
  confidence: number
}

const BAND_LOW_HZ = 150
const BAND_HIGH_HZ = 3500
const BAND_EDGE_HZ = 100
/** Quieter recordings hold nothing to compare. */
const SILENCE_RMS = 0.001
/** Values this close to the best match belong to it, and don't count as other matches. */
const PEAK_WIDTH_SEC = 0.02
/** If another match reaches this share of the best one, the result is uncertain, and there is none. */
const MAX_RIVAL = 0.5

/** Finds the lag of `b` behind `a` by their voices, at most `maxLagSec` either way; nothing without a clear match. */
export function estimateLag(
  a: Float32Array,
  b: Float32Array,
  sampleRate: number,
  maxLagSec: number,
): VoiceLag | undefined {
  if (!(sampleRate > 0 && maxLagSec > 0 && Number.isFinite(sampleRate * maxLagSec)))
    throw new RangeError('estimateLag needs a positive sample rate and lag window')
  const maxLag = Math.floor(maxLagSec * sampleRate)
  if (maxLag < 1 || a.length === 0 || b.length === 0) return undefined
  const size = nextPowerOfTwo(Math.max(a.length, b.length) + maxLag)
  const re = voiceBand(a, sampleRate, size)
  const im = voiceBand(b, sampleRate, size)
  if (rms(re, a.length) < SILENCE_RMS || rms(im, b.length) < SILENCE_RMS) return undefined

  const twiddles = createTwiddles(size)
  fftInPlace(re, im, twiddles, false)
  weighCrossSpectrum(re, im, sampleRate)
  fftInPlace(re, im, twiddles, true)
  return clearestPeak(re, maxLag, sampleRate)
}

const nextPowerOfTwo = (length: number) => 2 ** Math.ceil(Math.log2(length))

const rms = (signal: Float64Array, length: number) =>
  Math.sqrt(signal.reduce((sum, value) => sum + value * value, 0) / length)

/** Copies a signal, padded with silence, and leaves the voice's pitches. */
function voiceBand(signal: Float32Array, sampleRate: number, size: number) {
  const filtered = Float64Array.from(signal)
  filterInPlace(filtered, sampleRate, BAND_LOW_HZ, 'high-pass')
  if (BAND_HIGH_HZ < sampleRate / 2) filterInPlace(filtered, sampleRate, BAND_HIGH_HZ, 'low-pass')
  const padded = new Float64Array(size)
  padded.set(filtered)
  return padded
}

/** A second-order filter with a quality of 1/√2. */
function filterInPlace(signal: Float64Array, sampleRate: number, hz: number, kind: 'high-pass' | 'low-pass') {
  const w = (2 * Math.PI * hz) / sampleRate
  const alpha = Math.sin(w) / Math.SQRT2
  const a0 = 1 + alpha
  const a1 = (-2 * Math.cos(w)) / a0
  const a2 = (1 - alpha) / a0
  const sign = kind === 'high-pass' ? -1 : 1
  const b1 = (sign * (1 - sign * Math.cos(w))) / a0
  const b0 = Math.abs(b1) / 2
  let z1 = 0
  let z2 = 0
  for (const [i, x] of signal.entries()) {
    const y = b0 * x + z1
    z1 = b1 * x - a1 * y + z2
    z2 = b0 * x - a2 * y
    signal[i] = y
  }
}

/**
 * Turns the transform of `a + ib` into the cross-spectrum of both, every pitch of the voice counting the same however
 * loud it is.
 */
function weighCrossSpectrum(re: Float64Array, im: Float64Array, sampleRate: number) {
  const size = re.length
  const half = size / 2
  for (let k = 1; k < half; k++) {
    const mirror = size - k
    const aRe = (at(re, k) + at(re, mirror)) / 2
    const aIm = (at(im, k) - at(im, mirror)) / 2
    const bRe = (at(im, k) + at(im, mirror)) / 2
    const bIm = (at(re, mirror) - at(re, k)) / 2
    const crossRe = aRe * bRe + aIm * bIm
    const crossIm = aRe * bIm - aIm * bRe
    const magnitude = Math.hypot(crossRe, crossIm)
    const weight = magnitude === 0 ? 0 : bandWeight((k * sampleRate) / size) / magnitude
    re[k] = crossRe * weight
    im[k] = crossIm * weight
    re[mirror] = crossRe * weight
    im[mirror] = -crossIm * weight
  }
  for (const k of [0, half]) re[k] = im[k] = 0
}

const bandWeight = (hz: number) => risingEdge(hz, BAND_LOW_HZ) * (1 - risingEdge(hz, BAND_HIGH_HZ))

function risingEdge(hz: number, center: number) {
  const x = Math.min(1, Math.max(-1, (hz - center) / BAND_EDGE_HZ))
  return 0.5 * (1 + Math.sin((Math.PI / 2) * x))
}

function clearestPeak(correlation: Float64Array, maxLag: number, sampleRate: number): VoiceLag | undefined {
  const valueAt = (lag: number) => at(correlation, (lag + correlation.length) % correlation.length)
  const highest = (isCounted: (lag: number) => boolean) => {
    let best = { lag: 0, value: 0 }
    for (let lag = -maxLag; lag <= maxLag; lag++)
      if (valueAt(lag) > best.value && isCounted(lag)) best = { lag, value: valueAt(lag) }
    return best
  }
  const peak = highest(() => true)
  const rival = highest((lag) => Math.abs(lag - peak.lag) > PEAK_WIDTH_SEC * sampleRate)
  if (peak.value === 0 || rival.value > MAX_RIVAL * peak.value) return undefined
  return { lagSec: peak.lag / sampleRate, confidence: 1 - rival.value / peak.value }
}
