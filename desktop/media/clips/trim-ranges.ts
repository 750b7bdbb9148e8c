import { MAX_JOINED_SECTIONS, type TrimSection } from '../../../shared/records/library.ts'

const MIN_RANGE_SEC = 0.5
/** From 0.2 to 0.7 it is a little less than half a second. */
const ROUNDING_SEC = 1e-9

/** The stretch as it can be cut, its end within the clip; nothing when too little or none of it is there. */
export function trimRange(startSec: number, endSec: number, durationSec: number): TrimSection | undefined {
  if (![startSec, endSec, durationSec].every(Number.isFinite) || durationSec <= 0 || startSec < 0) return undefined
  const end = Math.min(endSec, durationSec)
  return end - startSec >= MIN_RANGE_SEC - ROUNDING_SEC ? { startSec, endSec: end } : undefined
}

/** The stretches in order, with those that touch in one; nothing when one cannot be cut or two of them overlap. */
export function trimSections(sections: readonly TrimSection[], durationSec: number): TrimSection[] | undefined {
  if (sections.length < 1 || sections.length > MAX_JOINED_SECTIONS) return undefined
  const ranges: TrimSection[] = []
  for (const { startSec, endSec } of sections.toSorted((a, b) => a.startSec - b.startSec)) {
    const range = trimRange(startSec, endSec, durationSec)
    const previous = ranges.at(-1)
    if (!range || (previous && range.startSec < previous.endSec)) return undefined
    if (previous?.endSec === range.startSec) previous.endSec = range.endSec
    else ranges.push(range)
  }
  return ranges
}
