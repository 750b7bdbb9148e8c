export const SAMPLE_RATE = 16_000
export const WINDOW_SAMPLES = 15_600
export const HOP_SAMPLES = 7680
const WINDOW_BYTES = WINDOW_SAMPLES * Int16Array.BYTES_PER_ELEMENT
const HOP_BYTES = HOP_SAMPLES * Int16Array.BYTES_PER_ELEMENT
const FRAME_SAMPLES = 320
const SILENCE = 0.01
const LOUD = 0.3

/** How likely the sound is laughter, hype, a scream, chatter, speech or the game's own sound, each from 0 to 1. */
export type Scores = [number, number, number, number, number, number]

const rms = (samples: Int16Array) =>
  Math.sqrt(samples.reduce((sum, sample) => sum + (sample / 32_768) ** 2, 0) / samples.length)

function pitchOf(samples: Int16Array) {
  let crossings = 0
  for (let index = 1; index < samples.length; index++)
    if ((samples[index - 1] ?? 0) < 0 !== (samples[index] ?? 0) < 0) crossings++
  return (crossings / 2 / samples.length) * SAMPLE_RATE
}

/** How often the sound gets louder. */
function pulsesIn(samples: Int16Array, level: number) {
  let pulses = 0
  let wasLoud = false
  for (let from = 0; from + FRAME_SAMPLES <= samples.length; from += FRAME_SAMPLES) {
    const isLoud = rms(samples.subarray(from, from + FRAME_SAMPLES)) > level
    if (isLoud && !wasLoud) pulses++
    wasLoud = isLoud
  }
  return pulses
}

/**
 * A simple estimate, while the real service has a trained model. The loudness of a laugh changes faster than that of
 * speech, and that of a scream hardly changes.
 */
function scoresOf(samples: Int16Array): Scores {
  const level = rms(samples)
  if (level < SILENCE) return [0, 0, 0, 0, 0, 0]
  const sureness = Math.min(1, level / LOUD)
  const pitch = pitchOf(samples)
  const pulses = pulsesIn(samples, level)
  if (pitch > 2500) return [0, 0, 0, 0, 0, sureness]
  if (pulses >= 4) return [sureness, 0, 0, 0, 0.3, 0]
  if (pulses >= 2) return [0, 0, 0, sureness / 4, 0.8, 0]
  return pitch > 900 ? [0, 0, sureness, 0, 0, 0] : [0, sureness, 0, 0, 0.3, 0]
}

/** Analyses 16-bit samples in overlapping pieces, as they come, and adds a row for each piece. */
export async function hearPeople(sound: AsyncIterable<Buffer>, rows: Scores[]): Promise<void> {
  let heard = Buffer.alloc(0)
  for await (const chunk of sound) {
    heard = Buffer.concat([heard, chunk])
    for (; heard.length >= WINDOW_BYTES; heard = heard.subarray(HOP_BYTES))
      rows.push(scoresOf(new Int16Array(new Uint8Array(heard.subarray(0, WINDOW_BYTES)).buffer)))
  }
}
