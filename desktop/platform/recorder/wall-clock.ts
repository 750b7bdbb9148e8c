const LOOK_EVERY_MS = 500
/** Smaller changes aren't noticeable in a clip. */
const LEAP_MS = 1_000
/** After a pause this long between two checks, the machine must have been asleep. */
const ASLEEP_MS = 15_000

/**
 * Tells when the wall clock leaps: the machine was asleep, or somebody has set the clock. Answers how to end that.
 *
 * The steady clock stands still in sleep on Linux. On Windows it runs on, but nobody looks at it meanwhile.
 */
export function watchWallClock(onLeap: () => void): () => void {
  let wallMs = Date.now()
  let steadyMs = performance.now()
  const timer = setInterval(() => {
    const passedMs = performance.now() - steadyMs
    const leapMs = Date.now() - wallMs - passedMs
    steadyMs += passedMs
    wallMs += passedMs + leapMs
    if (Math.abs(leapMs) > LEAP_MS || passedMs > ASLEEP_MS) onLeap()
  }, LOOK_EVERY_MS)
  timer.unref()
  return () => clearInterval(timer)
}
