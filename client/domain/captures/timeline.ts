import { clamp } from '../../../shared/clamp.ts'

/** The shortest stretch between two trim handles. */
export const TIMELINE_MIN_SPAN_SEC = 0.5

/** Inside 0 to `max`; 0 when there is no length yet. */
export const clampTime = (value: number, max: number) => (max > 0 ? clamp(value, 0, max) : 0)

export const timeToPixels = (time: number, total: number, widthPx: number) =>
  total > 0 && widthPx > 0 ? clamp(time / total) * widthPx : 0

/** The time under a pointer so many pixels from the timeline's left edge. */
export const fractionToSeconds = (offsetPx: number, widthPx: number, length: number) =>
  length > 0 && widthPx > 0 ? clamp(offsetPx / widthPx) * length : 0

export const clampTrimStart = (start: number, end: number, duration: number) =>
  duration > 0 ? Math.max(0, Math.min(start, Math.min(end, duration) - TIMELINE_MIN_SPAN_SEC)) : 0

export const clampTrimEnd = (end: number, start: number, duration: number) =>
  duration > 0 ? Math.min(duration, Math.max(end, start + TIMELINE_MIN_SPAN_SEC)) : 0

/** Marks along a timeline. */
export const TIMELINE_MARKS = 12
export const tenthOf = (value: number) => (value > 0 ? value / 10 : 0)
