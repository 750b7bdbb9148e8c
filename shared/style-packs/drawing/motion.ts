/*
 * Works out how far an element is shifted, scaled and faded on one frame. `stanceAt` derives two
 * progress values between 0 and 1, one for coming and one for going, and combines them. Nothing is
 * remembered between calls, so frames can be drawn in any order.
 */
import { clamp } from '../../clamp.ts'
import type { ElementAnimation } from '../pack.ts'

/** How elements come and go. */

const ENTER_SECONDS = 0.35
const EXIT_SECONDS = 0.3
const SLIDE_DISTANCE_UNITS = 48
const SPRING = { mass: 0.8, stiffness: 160, damping: 14 }

/** A damped spring that is let go at 0 and pulled towards 1. */
function springAt(seconds: number) {
  const { mass, stiffness, damping } = SPRING
  const decay = damping / (2 * mass)
  // The root is real only while the spring swings: here 0.8, 160 and 14 give 200 − 8.75² ≈ 123.
  // Much more damping would make it NaN.
  const swing = Math.sqrt(stiffness / mass - decay ** 2)
  return 1 - Math.exp(-decay * seconds) * (Math.cos(swing * seconds) + (decay / swing) * Math.sin(swing * seconds))
}

/** One coordinate of a Bézier curve from 0 to 1. */
const bezier = (first: number, second: number, t: number) =>
  3 * (1 - t) ** 2 * t * first + 3 * (1 - t) * t ** 2 * second + t ** 3

/** An easing like those of style sheets. */
const cubicBezier = (x1: number, y1: number, x2: number, y2: number) => (x: number) => {
  if (x <= 0 || x >= 1) return clamp(x)
  let [low, high] = [0, 1]
  // Halving finds the curve's parameter for `x`, which works because x grows with it for these
  // control points.
  for (let step = 0; step < 24; step++) {
    const middle = (low + high) / 2
    if (bezier(x1, x2, middle) < x) low = middle
    else high = middle
  }
  return bezier(y1, y2, (low + high) / 2)
}
const easeOut = cubicBezier(0.33, 1, 0.68, 1)
const easeIn = cubicBezier(0.32, 0, 0.67, 0)

interface Animated {
  enter: ElementAnimation
  exit: ElementAnimation
  opacity: number
}

export interface Stance {
  offsetX: number
  offsetY: number
  scale: number
  opacity: number
}

/** How an element stands on one frame of those that it is shown for. */
export function stanceAt(
  { enter, exit, opacity }: Animated,
  { frame, frames, fps, unitPx }: { frame: number; frames: number; fps: number; unitPx: number },
): Stance {
  const enterFrames = Math.max(1, Math.round(ENTER_SECONDS * fps))
  // Going takes at most half the frames. A single frame gives 0, which skips the exit and the
  // division by it.
  const exitFrames = Math.min(Math.round(EXIT_SECONDS * fps), Math.floor(frames / 2))
  const come = enter === 'none' ? 1 : easeOut(frame / enterFrames)
  // Reaches 1 on the last frame: of 60 frames at 30 fps, going starts at frame 50 and ends at 59.
  // Earlier frames give negative values, which the easing clamps to 0.
  const gone = exit === 'none' || exitFrames === 0 ? 0 : easeIn((frame - (frames - 1 - exitFrames)) / exitFrames)

  const distance = SLIDE_DISTANCE_UNITS * unitPx
  const from = slideOffset(enter, distance * (1 - come))
  // The opposite sign lets an element leave in the direction in which it came: `slide-up` enters
  // from below and exits upwards.
  const to = slideOffset(exit, -distance * gone)
  // The spring swings past 1; the limit keeps the element from growing beyond its size.
  const grown = enter === 'scale' ? 0.82 + 0.18 * Math.min(1, springAt(frame / fps)) : 1
  const shrunk = exit === 'scale' ? 1 - 0.14 * gone : 1
  return {
    offsetX: from.x + to.x,
    offsetY: from.y + to.y,
    scale: grown * shrunk,
    opacity: opacity * come * (1 - gone),
  }
}

function slideOffset(animation: ElementAnimation, distance: number) {
  switch (animation) {
    case 'slide-up':
      return { x: 0, y: distance }
    case 'slide-down':
      return { x: 0, y: -distance }
    case 'slide-left':
      return { x: distance, y: 0 }
    case 'slide-right':
      return { x: -distance, y: 0 }
    default:
      return { x: 0, y: 0 }
  }
}
