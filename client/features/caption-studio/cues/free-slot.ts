/*
 * Finds a time for a new caption by collecting the gaps between the existing ones and taking the
 * first that is long enough. Gaps from the wished time onwards are tried first, then all of them
 * from the start of the clip.
 */
import type { ManifestCaption } from '../../../../shared/records/clip-manifest.ts'
import type { Span } from '../../editor/index.ts'
import { MIN_CUE_SEC } from './cue-bounds.ts'

const NEW_CUE_SEC = 2
const TOLERANCE_SEC = 1e-9

function gapsBetween(cues: readonly ManifestCaption[], endSec: number): Span[] {
  const gaps: Span[] = []
  let freeFrom = 0
  for (const cue of cues.toSorted((a, b) => a.startSec - b.startSec)) {
    if (cue.startSec > freeFrom) gaps.push({ startSec: freeFrom, endSec: Math.min(cue.startSec, endSec) })
    // Captions may overlap. After 0 to 10, one from 2 to 3 must not make the time from 3 free
    // again.
    freeFrom = Math.max(freeFrom, cue.endSec)
  }
  return endSec > freeFrom ? [...gaps, { startSec: freeFrom, endSec }] : gaps
}

function slotIn(gap: Span, earliestSec: number): Span | undefined {
  const startSec = Math.max(gap.startSec, earliestSec)
  // The tolerance admits a gap of exactly the minimum: 0.3 - 0.2 is slightly less than 0.1 in
  // floating point.
  if (gap.endSec - startSec < MIN_CUE_SEC - TOLERANCE_SEC) return undefined
  return { startSec, endSec: Math.min(gap.endSec, startSec + NEW_CUE_SEC) }
}

/**
 * A free time for a new caption: at this time or after it, otherwise anywhere in the clip. A duration of 0 means that
 * it is unknown.
 */
export function freeSlot(cues: readonly ManifestCaption[], atSec: number, durationSec: number): Span | undefined {
  const clipEnd = durationSec > 0 ? durationSec : Infinity
  const from = Math.min(Math.max(0, atSec), clipEnd)
  const gaps = gapsBetween(cues, clipEnd)
  const later = gaps.filter(({ endSec }) => endSec > from).map((gap) => slotIn(gap, from))
  return [...later, ...gaps.map((gap) => slotIn(gap, 0))].find((slot) => slot !== undefined)
}
