import type { ManifestCaption } from '../../../../shared/records/clip-manifest.ts'
import type { Span } from '../../editor/index.ts'

/** The shortest caption, which is also the step of the arrow keys. */
export const MIN_CUE_SEC = 0.1
const TOLERANCE = 1e-6

const floorHundredths = (sec: number) => Math.floor(sec * 100 + TOLERANCE) / 100
const ceilHundredths = (sec: number) => Math.ceil(sec * 100 - TOLERANCE) / 100
const roundHundredths = (sec: number) => Math.round(sec * 100) / 100

/** The limits that a caption's neighbours leave. If it already overlaps them, it can stay as it is. */
export function neighbourBounds(cues: readonly ManifestCaption[], index: number, durationSec: number) {
  const cue = cues[index] ?? { startSec: 0, endSec: 0 }
  let [minSec, maxSec] = [0, durationSec > 0 ? durationSec : Infinity]
  for (const [place, other] of cues.entries()) {
    if (place === index) continue
    const isBefore = other.startSec < cue.startSec || (other.startSec === cue.startSec && place < index)
    if (isBefore) minSec = Math.max(minSec, other.endSec)
    else maxSec = Math.min(maxSec, other.startSec)
  }
  return { minSec: Math.min(minSec, cue.startSec), maxSec: Math.max(maxSec, cue.endSec) }
}

/** The times with which a caption is stored: rounded to hundredths, between its neighbours, and not too short. */
export function clampCue(cues: readonly ManifestCaption[], index: number, wished: Span, durationSec: number): Span {
  const { minSec, maxSec } = neighbourBounds(cues, index, durationSec)
  const low = ceilHundredths(minSec)
  const high = Math.min(durationSec > 0 ? durationSec : Infinity, floorHundredths(maxSec))
  const startSec = Math.max(low, roundHundredths(wished.startSec))
  const endSec = Math.min(high, roundHundredths(wished.endSec))
  if (endSec - startSec >= MIN_CUE_SEC - TOLERANCE) return { startSec, endSec }
  const longer = Math.min(high, startSec + MIN_CUE_SEC)
  return { startSec: Math.max(low, Math.min(startSec, longer - MIN_CUE_SEC)), endSec: longer }
}
