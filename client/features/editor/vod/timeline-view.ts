import { clampToBounds, type Span } from '../timeline/span.ts'

/** The part of a recording that its timeline shows. */

const MIN_VIEW_SEC = 10
const ROUNDING_SEC = 1e-6
/** If the playhead moves further at once, it has jumped. */
const JUMP_SEC = 2

export const fullView = (durationSec: number): Span => ({ startSec: 0, endSec: Math.max(0, durationSec) })
export const viewLength = ({ startSec, endSec }: Span) => Math.max(0, endSec - startSec)
const minViewLength = (durationSec: number) => Math.min(MIN_VIEW_SEC, Math.max(0, durationSec))
export const isZoomedIn = (view: Span, durationSec: number) =>
  durationSec > 0 && viewLength(view) < durationSec - ROUNDING_SEC

const fittingLength = (length: number, durationSec: number) =>
  clampToBounds(length, { min: minViewLength(durationSec), max: durationSec })

/** A view of this length, as close to the wanted start as the recording allows. */
function viewFrom(startSec: number, length: number, durationSec: number): Span {
  if (!(durationSec > 0)) return { startSec: 0, endSec: 0 }
  const fitting = fittingLength(length, durationSec)
  const start = clampToBounds(startSec, { min: 0, max: durationSec - fitting })
  return { startSec: start, endSec: start + fitting }
}

export const clampView = (view: Span, durationSec: number) => viewFrom(view.startSec, viewLength(view), durationSec)
export const panView = ({ startSec, endSec }: Span, bySec: number, durationSec: number) =>
  viewFrom(startSec + bySec, endSec - startSec, durationSec)
const viewAround = (atSec: number, length: number, durationSec: number) =>
  viewFrom(atSec - fittingLength(length, durationSec) / 2, length, durationSec)
export const centerView = (view: Span, atSec: number, durationSec: number) =>
  viewAround(atSec, viewLength(view), durationSec)

/** A factor of 2 shows half as much. The anchor stays at the same place on the screen. */
export function zoomView(view: Span, factor: number, anchorSec: number, durationSec: number): Span {
  const length = viewLength(view)
  if (!(length > 0 && factor > 0)) return clampView(view, durationSec)
  const next = fittingLength(length / factor, durationSec)
  return viewFrom(anchorSec - ((anchorSec - view.startSec) / length) * next, next, durationSec)
}

/** 0 shows the whole recording, 1 the shortest possible part. */
export function zoomLevel(view: Span, durationSec: number): number {
  const shortest = minViewLength(durationSec)
  const length = viewLength(view)
  if (durationSec <= shortest || !(length > 0)) return 0
  return clampToBounds(Math.log(durationSec / length) / Math.log(durationSec / shortest), { min: 0, max: 1 })
}

export function viewAtZoomLevel(view: Span, level: number, anchorSec: number, durationSec: number): Span {
  const shortest = minViewLength(durationSec)
  if (durationSec <= shortest) return fullView(durationSec)
  const length = durationSec * (shortest / durationSec) ** clampToBounds(level, { min: 0, max: 1 })
  return zoomView(view, viewLength(view) / length, anchorSec, durationSec)
}

/** Shows a section of the recording, large enough to be edited. */
export function revealInView(view: Span, target: Span, durationSec: number): Span {
  const length = viewLength(view)
  if (!(length > 0 && durationSec > 0)) return clampView(view, durationSec)
  const wanted = viewLength(target)
  const middle = (target.startSec + target.endSec) / 2
  if (wanted < length * 0.04) return viewAround(middle, wanted / 0.3, durationSec)
  if (wanted > length) return viewAround(middle, wanted * 1.25, durationSec)
  const isInside = target.startSec >= view.startSec && target.endSec <= view.endSec
  return isInside ? view : centerView(view, middle, durationSec)
}

const holds = ({ startSec, endSec }: Span, sec: number) => sec >= startSec && sec <= endSec

/** Moves the view with the playhead, unless the player has moved the view away from it. */
export function followPlayhead(view: Span, previousSec: number, sec: number, durationSec: number): Span {
  if (holds(view, sec) || !isZoomedIn(view, durationSec)) return view
  const isJump = Math.abs(sec - previousSec) > JUMP_SEC
  if (!isJump && !holds(view, previousSec)) return view
  if (isJump || sec < view.startSec) return centerView(view, sec, durationSec)
  const length = viewLength(view)
  return viewFrom(sec - length / 10, length, durationSec)
}

/** Places the track of the whole recording so that the window shows this view. */
export function trackStyle(view: Span, durationSec: number) {
  const length = viewLength(view)
  if (!(durationSec > 0 && length > 0)) return { left: '0%', width: '100%' }
  return { left: `${(-view.startSec / length) * 100}%`, width: `${(durationSec / length) * 100}%` }
}

/** Moves a name to the right if its span begins before the view, so that it is visible. */
export function nameStyle(span: Span, view: Span) {
  const hidden = clampToBounds((view.startSec - span.startSec) / viewLength(span), { min: 0, max: 1 })
  return { left: `${hidden * 100}%` }
}
