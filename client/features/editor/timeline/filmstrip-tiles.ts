import type { Span } from './span.ts'

/** Calculates which tiles of frames a zoomed timeline needs to look sharp. */

export const FRAMES_PER_TILE = 12
const FRAME_RATIO = 16 / 9
/** Avoids that rounding errors are rounded up to the next whole number. */
const ROUNDING = 1e-9

export interface TileWindow extends Span {
  key: string
  frames: number
}

export interface Size {
  width: number
  height: number
}

/**
 * Seconds between two frames. Undefined while the strip of the whole clip is sharp enough. Steps are halved from one
 * zoom level to the next, so that similar levels can share tiles.
 */
export function tileStepSec(durationSec: number, view: Span, { width, height }: Size): number | undefined {
  const viewSec = view.endSec - view.startSec
  if (!(durationSec > 0 && viewSec > 0 && width > 0 && height > 0)) return undefined
  const wholeStep = durationSec / FRAMES_PER_TILE
  const framesAcross = Math.max(1, width / (height * FRAME_RATIO))
  const halvings = Math.round(Math.log2((wholeStep * framesAcross) / viewSec))
  return halvings >= 1 ? wholeStep / 2 ** halvings : undefined
}

/** The visible tiles and one beyond each end, from the middle outwards. */
export function tileWindows(durationSec: number, view: Span, stepSec: number): TileWindow[] {
  if (!(durationSec > 0 && stepSec > 0)) return []
  const spanSec = stepSec * FRAMES_PER_TILE
  const last = Math.ceil(durationSec / spanSec - ROUNDING) - 1
  const from = Math.max(0, Math.floor(view.startSec / spanSec) - 1)
  const to = Math.min(last, Math.floor(view.endSec / spanSec) + 1)
  const middle = (view.startSec + view.endSec) / 2
  const distance = ({ startSec, endSec }: Span) => Math.abs((startSec + endSec) / 2 - middle)
  return Array.from({ length: Math.max(0, to - from + 1) }, (_, place) => {
    const startSec = (from + place) * spanSec
    const frames = Math.min(FRAMES_PER_TILE, Math.max(1, Math.ceil((durationSec - startSec) / stepSec - ROUNDING)))
    return { key: `${stepSec.toFixed(6)}:${from + place}`, startSec, endSec: startSec + frames * stepSec, frames }
  }).toSorted((a, b) => distance(a) - distance(b))
}
