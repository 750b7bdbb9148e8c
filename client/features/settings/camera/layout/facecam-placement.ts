import { clamp } from '../../../../../shared/clamp.ts'
import type { Corner, FacecamPosition } from '../../../../../shared/facecam-layout.ts'

/**
 * The camera's height as a share of the clip's height. All aspects are width divided by height; the camera's is that of
 * its visible part.
 */
export const facecamHeightFraction = (widthPercent: number, croppedAspect: number, composedAspect: number) =>
  croppedAspect > 0 && Number.isFinite(croppedAspect) ? (widthPercent / croppedAspect) * composedAspect : 0

/** The camera's position if it has the same distance to both edges of its corner. */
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

/** A distance as a share of the free room. Without free room, this is the middle. */
export const travelled = (way: number, free: number) => (free > 0 ? clamp(way / free) : 0.5)

export const nearestCorner = ({ xPercent, yPercent }: FacecamPosition): Corner =>
  `${yPercent < 0.5 ? 'top' : 'bottom'}-${xPercent < 0.5 ? 'left' : 'right'}`
