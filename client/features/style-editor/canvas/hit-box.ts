import type { FrameSize } from '../../../../shared/style-packs/timing.ts'
import type { ElementBox } from './element-geometry.ts'

/** What is drawn smaller could hardly be hit. */
const LEAST_PX = 28

/** The element's box, about its middle at least as large as a pointer needs. */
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
/** Around the frame, the stage shows a little more. */
const MARGIN_PX = 12

/** Whether the handle for turning, which stands over the middle of the element's upper side, is on the stage. */
export function isTurnHandleSeen({ top, height, rotationDeg }: ElementBox, frame: FrameSize) {
  const reach = Math.max(height, LEAST_PX) / 2 + TURN_HANDLE_PX
  const y = top + height / 2 - Math.cos((rotationDeg * Math.PI) / 180) * reach
  return y >= -MARGIN_PX && y <= frame.height + MARGIN_PX
}
