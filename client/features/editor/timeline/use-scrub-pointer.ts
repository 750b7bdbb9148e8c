/*
 * Turns pointer events on a timeline into seeks. A press starts holding and seeks, moves seek
 * while it is held, and a release or the end of the scope lets go. All of them share one flag,
 * which callers can only read.
 */
import { onScopeDispose, readonly, ref } from 'vue'
import { capturePointer, pointerSeconds, releasePointer } from './span.ts'

export interface ScrubOptions {
  durationSec: () => number
  onSeek: (sec: number) => void
  /** Whether the pointer is pressed on the timeline. */
  onHold?: (isHeld: boolean) => void
  onDown?: (sec: number) => void
  /** Ignores presses on buttons in the timeline. */
  skipButtons?: boolean
}

/** Pressing a timeline seeks to that position, and dragging continues to seek. */
export function useScrubPointer({ durationSec, onSeek, onHold, onDown, skipButtons = false }: ScrubOptions) {
  const scrubbing = ref(false)

  function hold(isHeld: boolean) {
    // `onHold` hears only real changes, so a release without a press, or the end of the scope
    // after a release, reports nothing.
    if (scrubbing.value === isHeld) return
    scrubbing.value = isHeld
    onHold?.(isHeld)
  }

  const secondsAt = ({ currentTarget, clientX }: PointerEvent) =>
    pointerSeconds(currentTarget as Element | null, clientX, durationSec())

  function onPointerDown(event: PointerEvent) {
    const isOnButton = event.target instanceof Element && event.target.closest('button') !== null
    // Written as a negation so that a NaN duration is refused as well as 0.
    if (!(durationSec() > 0) || event.button !== 0 || (skipButtons && isOnButton)) return
    hold(true)
    capturePointer(event)
    const sec = secondsAt(event)
    onSeek(sec)
    onDown?.(sec)
  }

  function onPointerMove(event: PointerEvent) {
    if (scrubbing.value) onSeek(secondsAt(event))
  }

  function onPointerUp(event: PointerEvent) {
    hold(false)
    releasePointer(event)
  }

  // If the scope ends during a drag, `onHold` still gets its false.
  onScopeDispose(() => hold(false))
  return { scrubbing: readonly(scrubbing), onPointerDown, onPointerMove, onPointerUp }
}
