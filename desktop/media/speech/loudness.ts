import { readFile } from 'node:fs/promises'
import { type PlainSound, readWav } from './wav-file.ts'

/** How loud a recording is, in steps of a hundredth of a second, and where somebody speaks. */
export interface Loudness {
  /** On the scale of 16-bit samples. */
  rms: readonly number[]
  /** What is quieter is nothing that begins a word. */
  floor: number
  runs: readonly SpeechRun[]
  /** The end of speech that goes on from one moment, at most up to another, by and large without a break. */
  denseEnd(fromSec: number, toSec: number): number
  silenceBetween(fromSec: number, toSec: number): number
}

interface SpeechRun {
  startSec: number
  endSec: number
}

export const FRAME_SEC = 0.01
const MIN_THRESHOLD = 60
/** In frames. */
const MAX_PAUSE = 40
const MIN_RUN = 10

const frameAt = (sec: number): number => Math.round(sec / FRAME_SEC)

function rmsOf({ bytes, rate, channels }: PlainSound) {
  const frameSamples = Math.round(rate * FRAME_SEC) * channels
  const frames = Math.floor(bytes.length / 2 / frameSamples)
  return Array.from({ length: frames }, (_, frame) => {
    let sum = 0
    for (let index = 0; index < frameSamples; index++) sum += bytes.readInt16LE((frame * frameSamples + index) * 2) ** 2
    return Math.sqrt(sum / frameSamples)
  })
}

function findRuns(isActive: readonly boolean[]): SpeechRun[] {
  const runs: { start: number; end: number }[] = []
  for (const [frame, active] of isActive.entries()) {
    if (!active) continue
    const run = runs.at(-1)
    if (run && frame - run.end < MAX_PAUSE) run.end = frame + 1
    else runs.push({ start: frame, end: frame + 1 })
  }
  return runs
    .filter(({ start, end }) => end - start >= MIN_RUN)
    .map(({ start, end }) => ({ startSec: start * FRAME_SEC, endSec: end * FRAME_SEC }))
}

export function measureLoudness(rms: readonly number[]): Loudness {
  const sorted = rms.toSorted((a, b) => a - b)
  const quantile = (share: number) => sorted[Math.floor(sorted.length * share)] ?? 0
  const floor = 0.1 * quantile(0.95)
  const threshold = Math.max(MIN_THRESHOLD, floor, Math.min(2 * quantile(0.2), 0.5 * quantile(0.995)))
  const isActive = rms.map((value) => value >= threshold)
  const runs = findRuns(isActive)

  return {
    rms,
    floor,
    runs,
    denseEnd(fromSec, toSec) {
      const from = frameAt(fromSec)
      let end = fromSec
      let active = 0
      for (let frame = from; frame < frameAt(toSec); frame++) {
        if (isActive[frame]) active++
        if (active * 2 >= frame - from + 1) end = (frame + 1) * FRAME_SEC
      }
      return end
    },
    silenceBetween: (fromSec, toSec) =>
      runs.reduce(
        (left, run) => left - Math.max(0, Math.min(toSec, run.endSec) - Math.max(fromSec, run.startSec)),
        toSec - fromSec,
      ),
  }
}

/** Nothing when the recording cannot be read: captions then keep the times that the model gave them. */
export async function readLoudness(wavFile: string): Promise<Loudness | undefined> {
  try {
    const sound = readWav(await readFile(wavFile))
    return sound && measureLoudness(rmsOf(sound))
  } catch (error) {
    console.warn('[captions] could not read the audio to refine word timing', error)
    return undefined
  }
}
