/*
 * Feeds the detector with fake models, so that only its own work is tested: cutting the sound into
 * steps, sliding its windows, and pausing after a hit. The fakes answer in the sizes that the
 * detector expects and keep each stretch of sound they were given.
 */
import { expect, test } from 'vitest'
import { createPhraseDetector, type PhraseModels } from './phrase-detector.ts'

const STEP = 1280

/** Models that are always as sure as told, and note what they were given. */
function createDetector(sureness: (phraseRuns: number) => number) {
  const sounds: Float32Array[] = []
  let phraseRuns = 0
  const models: PhraseModels = {
    async melspectrogram(sound) {
      // The detector slides one buffer in place, so without a copy all entries would show the
      // latest sound.
      sounds.push(sound.slice())
      return new Float32Array(8 * 32)
    },
    embedding: async () => new Float32Array(96),
    phrase: async () => Float32Array.of(sureness(++phraseRuns)),
  }
  return { ...createPhraseDetector(models), sounds }
}

test('the phrase counts after two seconds, and again only three seconds later', async () => {
  const detector = createDetector(() => 0.5)
  const heardAt: number[] = []
  for (let step = 1; step <= 26 + 39; step++)
    if ((await detector.hear(new Int16Array(STEP))).length > 0) heardAt.push(step)
  // Ten steps fill the 76 frames and 16 more the features, hence 26. The pause then swallows 38
  // steps, 27 to 64, and step 65 counts.
  expect(heardAt).toEqual([26, 26 + 39])
  const unsure = createDetector(() => 0.49)
  expect(await unsure.hear(new Int16Array(40 * STEP))).toEqual([])
})

test('sound in pieces of any length is heard whole and in order', async () => {
  const detector = createDetector(() => 0)
  const sound = Int16Array.from({ length: 3 * STEP + 440 }, (_, index) => index)
  await detector.hear(sound.subarray(0, 100))
  await detector.hear(sound.subarray(100, 3100))
  expect(detector.sounds).toHaveLength(2)
  await detector.hear(sound.subarray(3100))
  expect(detector.sounds).toHaveLength(3)
  // The third step ends at sample 3840, and its window reaches back 1760 samples, to 2080.
  expect(detector.sounds[2]).toEqual(Float32Array.from(sound.subarray(2 * STEP - 480, 3 * STEP)))
})
