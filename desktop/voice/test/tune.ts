/*
 * Makes a tune and three small models that recognize it, so that tests can go through the whole
 * detector without speech. The first model tells which tones sound in each frame, the second
 * averages the newest eight frames, and the third compares the last 16 steps with the order of the
 * notes. Their shapes have to match what the phrase detector passes on.
 */
import { join } from 'node:path'
import type { ListeningModelList } from '../../media/listening/listening-models.ts'
import { onnxModel, publish } from '../../media/test/onnx-model.ts'

/** Tests say a tune in place of the phrase: three notes, from low to high. */
const NOTES_HZ = [500, 1000, 2000]
const NOTE_SEC = 0.4
const LOUDNESS = 8000

/** The tune, or other notes, as 16-bit samples. */
export const tune = (rate = 16_000, notes = NOTES_HZ) =>
  Int16Array.from({ length: notes.length * NOTE_SEC * rate }, (_, index) => {
    // Time runs on across the notes. Each of the usual notes makes whole waves in 0.4 s, 500 Hz
    // for example 200, so they join without a click.
    const seconds = index / rate
    return LOUDNESS * Math.sin(2 * Math.PI * (notes[Math.floor(seconds / NOTE_SEC)] ?? 0) * seconds)
  })

const RATE = 16_000
const STEP_SEC = 0.08
const BANDS = 32
const BAND_HZ = 100
/**
 * 40 ms, in which each multiple of 100 Hz makes whole waves, so a steady tone does not show up in
 * the bands of the others.
 */
const WAVE = 640
const STEPS = 16
const FEATURES = 96

/** Tells for each 10 ms which of 32 tones can be heard: 1 or -1. */
function toneModel() {
  // A sine and a cosine for each tone: their mean power is the same wherever in its wave the sound
  // begins.
  const waves = Array.from({ length: 2 * BANDS }, (_, wave) => {
    const hertz = ((wave % BANDS) + 1) * BAND_HZ
    const shift = wave < BANDS ? 0 : Math.PI / 2
    return Array.from({ length: WAVE }, (__, index) => Math.sin((2 * Math.PI * hertz * index) / RATE + shift) / WAVE)
  })
  // Windows of 640 samples, 160 apart, give (1760 - 640) / 160 + 1 = 8 frames. A tone of loudness
  // 8000 has a mean power of 8000² / 8 = 8,000,000, well above the limit of 1,000,000 in
  // `audible`.
  return onnxModel({
    inputs: [{ name: 'sound', shape: [1, 1760] }],
    outputs: [{ name: 'tones', shape: [1, 8, BANDS] }],
    weights: {
      waves: { shape: [2 * BANDS, 1, WAVE], values: waves.flat() },
      line: { shape: [3], values: [1, 1, -1], type: 'int64' },
      pairs: { shape: [4], values: [1, 2, BANDS, 8], type: 'int64' },
      audible: { shape: [1], values: [(LOUDNESS / 8) ** 2] },
    },
    steps: [
      { operator: 'Reshape', from: ['sound', 'line'], into: 'in line' },
      { operator: 'Conv', from: ['in line', 'waves'], into: 'likeness', with: { strides: [160] } },
      { operator: 'Mul', from: ['likeness', 'likeness'], into: 'power' },
      { operator: 'Reshape', from: ['power', 'pairs'], into: 'in pairs' },
      { operator: 'ReduceMean', from: ['in pairs'], into: 'power of tones', with: { axes: [1], keepdims: 0 } },
      { operator: 'Sub', from: ['power of tones', 'audible'], into: 'above silence' },
      { operator: 'Sign', from: ['above silence'], into: 'heard' },
      { operator: 'Transpose', from: ['heard'], into: 'tones', with: { perm: [0, 2, 1] } },
    ],
  })
}

/** The share of each tone in the newest step, three times over. */
const newestModel = () =>
  onnxModel({
    inputs: [{ name: 'frames', shape: [1, 76, BANDS, 1] }],
    outputs: [{ name: 'features', shape: [1, 1, FEATURES, 1] }],
    weights: {
      from: { shape: [1], values: [76 - 8], type: 'int64' },
      to: { shape: [1], values: [76], type: 'int64' },
      axis: { shape: [1], values: [1], type: 'int64' },
    },
    steps: [
      { operator: 'Slice', from: ['frames', 'from', 'to', 'axis'], into: 'newest' },
      { operator: 'ReduceMean', from: ['newest'], into: 'share', with: { axes: [1], keepdims: 1 } },
      { operator: 'Concat', from: ['share', 'share', 'share'], into: 'features', with: { axis: 2 } },
    ],
  })

/** Sure when each note is heard at its time and no other is. */
function tuneModel() {
  // Weights that stay zero make the other tones, and the two repeats of the 32 shares, count for
  // nothing.
  const weights = new Float32Array(STEPS * FEATURES)
  for (let step = 0; step < STEPS; step++) {
    const now = Math.floor((step * STEP_SEC) / NOTE_SEC)
    if (now >= NOTES_HZ.length) continue
    // The detector turns 1 and -1 into 2.1 and 1.9. The weights 10, -5 and -5 add up to zero, so
    // the shared 2 cancels out: a step with only its own note gives 21 - 9.5 - 9.5 = 2, and
    // silence gives 0.
    for (const [note, hertz] of NOTES_HZ.entries())
      weights[step * FEATURES + hertz / BAND_HZ - 1] = note === now ? 10 : -10 / (NOTES_HZ.length - 1)
  }
  // Ten fully right steps reach 20, where the sigmoid gives 0.5, the least that the detector
  // counts. Silence stays near zero.
  return onnxModel({
    inputs: [{ name: 'features', shape: [1, STEPS, FEATURES] }],
    outputs: [{ name: 'sureness', shape: [1, 1] }],
    weights: {
      line: { shape: [2], values: [1, -1], type: 'int64' },
      tune: { shape: [STEPS * FEATURES, 1], values: [...weights] },
      enough: { shape: [1], values: [20] },
    },
    steps: [
      { operator: 'Reshape', from: ['features', 'line'], into: 'in line' },
      { operator: 'MatMul', from: ['in line', 'tune'], into: 'likeness' },
      { operator: 'Sub', from: ['likeness', 'enough'], into: 'above' },
      { operator: 'Sigmoid', from: ['above'], into: 'sureness' },
    ],
  })
}

/** Writes small models that know the tune where real ones would lie, and answers the build's list of them. */
export const writeTuneModels = (folder: string): ListeningModelList => ({
  melspectrogram: publish(join(folder, 'wake-word', 'melspectrogram.v0.5.1.onnx'), toneModel()),
  embedding: publish(join(folder, 'wake-word', 'embedding_model.v0.5.1.onnx'), newestModel()),
  phrase: publish(join(folder, 'wake-word', 'kestova_clip_that.v1.onnx'), tuneModel()),
})
