import type { Display, Rectangle } from '../runtime/runtime.ts'

/** Where a small window stands on the primary screen: in the middle, or with its top this far down. */
export function placeOnPrimary(
  displays: readonly Display[],
  { width, height }: { width: number; height: number },
  top?: number,
): Rectangle {
  const area = (displays.find(({ primary }) => primary) ?? displays[0])?.workArea ?? { x: 0, y: 0, width, height }
  return {
    x: Math.round(area.x + (area.width - width) / 2),
    y: Math.round(area.y + (top === undefined ? (area.height - height) / 2 : area.height * top)),
    width,
    height,
  }
}
