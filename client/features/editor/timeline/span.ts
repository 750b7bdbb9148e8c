// Selected parts of a timeline: converts pointer positions into seconds, and keeps the parts within their limits.
import { clamp } from '../../../../shared/clamp.ts'
import { clampTrimEnd, clampTrimStart, fractionToSeconds } from '../../../domain/captures/timeline.ts'

export interface Span {
  startSec: number
  endSec: number
}

export interface Bounds {
  min: number
  max: number
}

/** How far the pointer must move until a press on a selected part drags it. */
export const DRAG_THRESHOLD_PX = 3

export const clampToBounds = (value: number, { min, max }: Bounds) => clamp(value, min, max)

export const timeToPercent = (sec: number, durationSec: number) =>
  durationSec > 0 ? clampToBounds((sec / durationSec) * 100, { min: 0, max: 100 }) : 0

/** The limits for both ends of a selected part. */
export function handleBounds({ startSec, endSec }: Span, durationSec: number): { start: Bounds; end: Bounds } {
  if (!(durationSec > 0)) return { start: { min: 0, max: 0 }, end: { min: 0, max: 0 } }
  return {
    start: { min: 0, max: clampTrimStart(durationSec, endSec, durationSec) },
    end: { min: clampTrimEnd(0, startSec, durationSec), max: durationSec },
  }
}

export interface DragLimits {
  minSec: number
  maxSec: number
  minLength: number
  /** The distance from the part's start to the point at which it was grabbed. */
  grabSec: number
}

export function dragSpan(kind: 'start' | 'end' | 'move', span: Span, atSec: number, limits: DragLimits): Span {
  const { minSec, maxSec, minLength, grabSec } = limits
  if (kind === 'start')
    return { startSec: Math.min(Math.max(minSec, atSec), span.endSec - minLength), endSec: span.endSec }
  if (kind === 'end')
    return { startSec: span.startSec, endSec: Math.max(Math.min(maxSec, atSec), span.startSec + minLength) }
  const length = span.endSec - span.startSec
  const startSec = Math.min(Math.max(minSec, atSec - grabSec), maxSec - length)
  return { startSec, endSec: startSec + length }
}

/** The time at the pointer, which may be before the start or after the end of the timeline. */
export function pointerSecondsFree(timeline: Element | null | undefined, clientX: number, durationSec: number): number {
  const { left = 0, width = 0 } = timeline?.getBoundingClientRect() ?? {}
  return width > 0 ? ((clientX - left) / width) * durationSec : 0
}

export function pointerSeconds(timeline: Element | null | undefined, clientX: number, durationSec: number): number {
  const { left = 0, width = 0 } = timeline?.getBoundingClientRect() ?? {}
  return fractionToSeconds(clientX - left, width, durationSec)
}

/** Sends all further events of this pointer to the same element. */
export function capturePointer({ currentTarget, pointerId }: PointerEvent) {
  try {
    if (currentTarget instanceof Element) currentTarget.setPointerCapture(pointerId)
  } catch {
    // The pointer was already released, which ends the drag.
  }
}

export function releasePointer({ currentTarget, pointerId }: PointerEvent) {
  if (currentTarget instanceof Element && currentTarget.hasPointerCapture?.(pointerId))
    currentTarget.releasePointerCapture(pointerId)
}
