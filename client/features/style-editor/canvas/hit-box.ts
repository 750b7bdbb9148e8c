import type { FrameSize } from '../../../../shared/style-packs/timing.ts'
import type { ElementBox } from './element-geometry.ts'

/** Smaller elements would be hard to press. */
const LEAST_PX = 28

/** The area in which the element can be pressed. It is at least `LEAST_PX` wide and high. */
export function hitBoxStyle({ left, top, width, height, rotationDeg }: ElementBox) {
  const [wide, high] = [Math.max(width, LEAST_PX), Math.max(height, LEAST_PX)]
  return {
    left: `${left + (width - wide) / 2}px`,
    top: `${top + (height - high) / 2}px`,
    width: `${wide}px`,
    height: `${high}px`,
    // `none` instead of 0 degrees, because any rotation creates a stacking context, and the handles would be below
    // elements in front.
    rotate: rotationDeg === 0 ? 'none' : `${rotationDeg}deg`,
  }
}

const TURN_HANDLE_PX = 28
/** The margin around the frame that is also visible. */
const MARGIN_PX = 12

/** Whether the handle for rotating is visible. It is above the middle of the element's upper side. */
export function isTurnHandleSeen({ top, height, rotationDeg }: ElementBox, frame: FrameSize) {
  const reach = Math.max(height, LEAST_PX) / 2 + TURN_HANDLE_PX
  const y = top + height / 2 - Math.cos((rotationDeg * Math.PI) / 180) * reach
  return y >= -MARGIN_PX && y <= frame.height + MARGIN_PX
}
