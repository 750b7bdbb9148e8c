/** Works out a model's answer from numbers in the shape that it expects. */
export type Model = (values: Float32Array) => Promise<Float32Array>

export interface PhraseModels {
  /** From the last 1760 samples to their newest frames of 32 bands each. */
  melspectrogram: Model
  /** From 76 frames to the 96 features of what was said there. */
  embedding: Model
  /** From the last 16 features to how surely they are the phrase. */
  phrase: Model
}

export interface PhraseDetector {
  /** Hears the next 16-bit samples, 16,000 a second. Answers how sure it was each time that it heard the phrase. */
  hear(samples: Int16Array): Promise<number[]>
}

/** 80 ms. */
const STEP = 1280
const EARLIER_SAMPLES = 480
const BANDS = 32
const FRAMES = 76
const NEW_FRAMES = 8
const FEATURES = 96
const FEATURE_STEPS = 16
/** Until then the models also see what was never heard. */
const FIRST_SCORED_STEP = Math.ceil(FRAMES / NEW_FRAMES) + FEATURE_STEPS
const SURE = 0.5
/** Three seconds, in which the same words are not heard again. */
const PAUSE_STEPS = Math.round((3 * 16_000) / STEP)

/** Appends values to a window of the latest ones. */
function slide(window: Float32Array, values: ArrayLike<number>) {
  window.copyWithin(0, values.length)
  window.set(values, window.length - values.length)
}

export function createPhraseDetector({ melspectrogram, embedding, phrase }: PhraseModels): PhraseDetector {
  const sound = new Float32Array(EARLIER_SAMPLES + STEP)
  const frames = new Float32Array(FRAMES * BANDS).fill(1)
  const features = new Float32Array(FEATURE_STEPS * FEATURES)
  let rest = new Int16Array()
  let steps = 0
  let pause = 0

  async function score(samples: Int16Array) {
    slide(sound, samples)
    const spectrum = await melspectrogram(sound)
    slide(
      frames,
      spectrum.slice(-NEW_FRAMES * BANDS).map((decibels) => decibels / 10 + 2),
    )
    slide(features, await embedding(frames))
    steps++
    if (steps < FIRST_SCORED_STEP) return 0
    const [sureness = 0] = await phrase(features)
    return sureness
  }

  function isNew(sureness: number) {
    if (pause > 0) {
      pause--
      return false
    }
    if (sureness < SURE) return false
    pause = PAUSE_STEPS
    return true
  }

  return {
    async hear(samples) {
      const waiting = new Int16Array(rest.length + samples.length)
      waiting.set(rest)
      waiting.set(samples, rest.length)
      const heard: number[] = []
      let from = 0
      for (; from + STEP <= waiting.length; from += STEP) {
        const sureness = await score(waiting.subarray(from, from + STEP))
        if (isNew(sureness)) heard.push(sureness)
      }
      rest = waiting.slice(from)
      return heard
    },
  }
}
