import type { Display, Rectangle } from '../../runtime/runtime.ts'
import { centredIn, mainScreen } from '../../runtime/windows/places.ts'

/** Where a small window stands on the main screen: in the middle, or with its top this far down. */
export function placeOnPrimary(
  displays: readonly Display[],
  size: { width: number; height: number },
  top?: number,
): Rectangle {
  const area = mainScreen(displays)?.workArea ?? { x: 0, y: 0, ...size }
  const middle = centredIn(area, size)
  return { ...size, ...middle, ...(top !== undefined && { y: Math.round(area.y + area.height * top) }) }
}
