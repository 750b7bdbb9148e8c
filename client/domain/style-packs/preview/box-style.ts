/*
 * Turns a box given in shares of the frame into CSS lengths, so 0.25 becomes 25%.
 */
import type { ClipBox } from '../../../../shared/style-packs/pack.ts'

const percent = (share: number) => `${share * 100}%`

/** Places something on the frame. */
export const boxStyle = ({ xPercent, yPercent, widthPercent, heightPercent }: ClipBox) => ({
  left: percent(xPercent),
  top: percent(yPercent),
  width: percent(widthPercent),
  height: percent(heightPercent),
})
