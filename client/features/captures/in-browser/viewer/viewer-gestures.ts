export type Gesture = 'next' | 'previous' | 'close'

const MIN_SWIPE_PX = 56
const WHEEL_STEP_PX = 120
const WHEEL_PAUSE_MS = 450

/** The meaning of a swipe by this distance. One at an angle of 45° counts as sideways. */
export function swipeOf(x: number, y: number): Gesture | undefined {
  if (Math.abs(x) >= Math.abs(y)) return x <= -MIN_SWIPE_PX ? 'close' : undefined
  if (Math.abs(y) < MIN_SWIPE_PX) return undefined
  return y < 0 ? 'next' : 'previous'
}

/** Turns the many small events of a mouse wheel into single steps. */
export function createWheelSteps(now = () => performance.now()) {
  let sum = 0
  let restsUntil = -Infinity
  return (delta: number): Gesture | undefined => {
    if (now() < restsUntil) return undefined
    sum += delta
    if (Math.abs(sum) < WHEEL_STEP_PX) return undefined
    const gesture = sum > 0 ? 'next' : 'previous'
    sum = 0
    restsUntil = now() + WHEEL_PAUSE_MS
    return gesture
  }
}
