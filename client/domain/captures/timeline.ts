import { clamp } from '../../../shared/clamp.ts'

/** The shortest stretch between two trim handles. */
export const TIMELINE_MIN_SPAN_SEC = 0.5

/** The time under a pointer so many pixels from the timeline's left edge. */
export const fractionToSeconds = (offsetPx: number, widthPx: number, length: number) =>
  length > 0 && widthPx > 0 ? clamp(offsetPx / widthPx) * length : 0

export const clampTrimStart = (start: number, end: number, duration: number) =>
  duration > 0 ? Math.max(0, Math.min(start, Math.min(end, duration) - TIMELINE_MIN_SPAN_SEC)) : 0

export const clampTrimEnd = (end: number, start: number, duration: number) =>
  duration > 0 ? Math.min(duration, Math.max(end, start + TIMELINE_MIN_SPAN_SEC)) : 0
