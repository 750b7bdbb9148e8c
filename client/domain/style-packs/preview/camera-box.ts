import type { ClipBox } from '../../../../shared/style-packs/pack.ts'
import type { FrameSize } from '../../../../shared/style-packs/timing.ts'

/** Where most players have their camera: in the lower right corner, four by three. */
const USUAL = { width: 0.22, margin: 0.02, aspect: 4 / 3 }

export function usualCameraBox({ width, height }: FrameSize): ClipBox {
  const frameAspect = width / height
  const heightPercent = (USUAL.width / USUAL.aspect) * frameAspect
  return {
    xPercent: 1 - USUAL.width - USUAL.margin,
    yPercent: 1 - heightPercent - USUAL.margin * frameAspect,
    widthPercent: USUAL.width,
    heightPercent,
  }
}
