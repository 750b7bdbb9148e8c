import { setTimeout as delay } from 'node:timers/promises'

const STEP_MS = 40
const LEAVING_STEPS = 6
const LEAVING_STEP_MS = 16

/** Lets a window's shape build up and come apart, by cutting the window anew for each step. */
export function createShapeMotion(cut: () => Promise<void> | void) {
  let share = 0
  let isLeaving = false

  return {
    /** How much of the shape is there, up to 1. */
    share: () => share,
    isLeaving: () => isLeaving,
    async appear(steps: number) {
      for (let step = 1; step <= steps; step += 1) {
        if (isLeaving) return
        share = step / steps
        await cut()
        await delay(STEP_MS)
      }
    },
    async vanish() {
      isLeaving = true
      const whole = share
      if (whole === 0) return
      for (let step = LEAVING_STEPS - 1; step >= 0; step -= 1) {
        share = (whole * step) / LEAVING_STEPS
        await cut()
        await delay(LEAVING_STEP_MS)
      }
    },
  }
}
