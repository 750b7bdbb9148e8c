/*
 * Crops an animation for each message and posts the new bytes back, transferred instead of copied,
 * or undefined if readAnimation finds nothing to work on.
 */
import { cropAnimation, readAnimation } from './crop-animation.ts'
import type { CropBox, SizeLimits } from './crop-box.ts'

export interface CropTask {
  readonly bytes: ArrayBuffer
  readonly box: CropBox
  readonly limits: SizeLimits
}

self.addEventListener('message', ({ data: { bytes, box, limits } }: MessageEvent<CropTask>) => {
  const animation = readAnimation(bytes)
  const cropped = animation && cropAnimation(animation, box, limits)
  self.postMessage(cropped, { transfer: cropped ? [cropped.buffer] : [] })
})
