import { cropAnimation, readAnimation } from './crop-animation.ts'
import type { CropBox, SizeLimits } from './crop-box.ts'

export interface CropTask {
  readonly bytes: ArrayBuffer
  readonly box: CropBox
  readonly limits: SizeLimits
}

self.addEventListener('message', ({ data: { bytes, box, limits } }: MessageEvent<CropTask>) => {
  const animation = readAnimation(bytes)
  self.postMessage(animation && cropAnimation(animation, box, limits))
})
