/*
 * Calculates the span of a caption after one step of `MIN_CUE_SEC`, shortened where a neighbour or
 * the clip's limits are closer, and leaves storing it to the caller.
 */
import type { ManifestCaption } from '../../../../shared/records/clip-manifest.ts'
import type { Span } from '../../editor/index.ts'
import { clampCue, MIN_CUE_SEC, neighbourBounds } from '../cues/cue-bounds.ts'

/** Moves a caption by one step, or only its end. Undefined if its neighbours leave no room. */
export function nudgeCue(
  cues: readonly ManifestCaption[],
  index: number,
  durationSec: number,
  { direction, onlyEnd }: { direction: -1 | 1; onlyEnd: boolean },
): Span | undefined {
  const cue = cues[index]
  if (!cue) return undefined
  const { startSec, endSec } = cue
  const { minSec, maxSec } = neighbourBounds(cues, index, durationSec)
  const step = direction * MIN_CUE_SEC
  // Both ends shift by the same amount, so the length stays; the end alone keeps `MIN_CUE_SEC`
  // from the start.
  const shift = onlyEnd
    ? Math.min(maxSec, Math.max(startSec + MIN_CUE_SEC, endSec + step)) - endSec
    : Math.min(Math.max(step, minSec - startSec), maxSec - endSec)
  if (shift === 0) return undefined
  const moved = { startSec: onlyEnd ? startSec : startSec + shift, endSec: endSec + shift }
  return clampCue(cues, index, moved, durationSec)
}
