import { clamp } from '../../../../../shared/clamp.ts'
import type { Corner, FacecamPosition } from '../../../../../shared/facecam-layout.ts'

/** The camera's height as a share of the frame's. Aspects are width by height, the camera's that of its used part. */
export const facecamHeightFraction = (widthPercent: number, croppedAspect: number, composedAspect: number) =>
  croppedAspect > 0 && Number.isFinite(croppedAspect) ? (widthPercent / croppedAspect) * composedAspect : 0

/** Where the camera sits when it keeps the same distance to both edges of its corner. */
export function cornerPosition(
  corner: Corner,
  widthPercent: number,
  marginPercent: number,
  croppedAspect: number,
  composedAspect: number,
): FacecamPosition {
  const height = facecamHeightFraction(widthPercent, croppedAspect, composedAspect)
  const x = travelled(marginPercent, 1 - widthPercent)
  const y = travelled(marginPercent * composedAspect, 1 - height)
  return { xPercent: corner.endsWith('left') ? x : 1 - x, yPercent: corner.startsWith('top') ? y : 1 - y }
}

/** A way as a share of all that is free; what has no room to move sits in the middle. */
export const travelled = (way: number, free: number) => (free > 0 ? clamp(way / free) : 0.5)

export const nearestCorner = ({ xPercent, yPercent }: FacecamPosition): Corner =>
  `${yPercent < 0.5 ? 'top' : 'bottom'}-${xPercent < 0.5 ? 'left' : 'right'}`
