import Cropper from 'cropperjs'
import 'cropperjs/dist/cropper.css'
import { type CropBox, outputSizeOf, type SizeLimits } from './crop-box.ts'
import './picture-cropper.css'

const STEP_PX = 10
/** Browsers can't draw much larger pictures. */
const MAX_SOURCE_PX = 8192
const ARROWS: Readonly<Record<string, readonly [across: number, down: number]>> = {
  ArrowLeft: [-STEP_PX, 0],
  ArrowRight: [STEP_PX, 0],
  ArrowUp: [0, -STEP_PX],
  ArrowDown: [0, STEP_PX],
}

export type PictureCropper = ReturnType<typeof createPictureCropper>

/** Puts a box over the picture that can be moved by touch, mouse and arrow keys. */
export function createPictureCropper(image: HTMLImageElement, aspectRatio = Number.NaN) {
  const cropper = new Cropper(image, {
    aspectRatio,
    viewMode: 1, // the box can't leave the picture
    dragMode: 'move',
    autoCropArea: 1,
    responsive: true,
    restore: false,
    guides: true,
    center: true,
    highlight: false,
    background: false,
    toggleDragModeOnDblclick: false,
    checkOrientation: false, // browsers rotate photos upright by themselves
  })

  return {
    turn: (degrees: number) => void cropper.rotate(degrees),
    reset: () => void cropper.reset(),
    stop: () => void cropper.destroy(),
    box: (): CropBox => cropper.getData(),

    /** Arrow keys move the box; with Shift, they change its size. */
    steer(event: KeyboardEvent) {
      const arrow = ARROWS[event.key]
      if (!arrow) return
      event.preventDefault()
      const [across, down] = arrow
      const { left, top, width, height } = cropper.getCropBoxData()
      if (!event.shiftKey) cropper.setCropBoxData({ left: left + across, top: top + down })
      else cropper.setCropBoxData(across ? { width: width + across } : { height: height + down })
    },

    /** Null if the picture isn't ready, or is too large for the browser to draw. */
    async toPng(limits: SizeLimits): Promise<Blob | null> {
      const canvas = cropper.getCroppedCanvas({
        ...outputSizeOf(cropper.getData(), limits),
        // These limits apply to the whole picture, before the box is cut out.
        maxWidth: MAX_SOURCE_PX,
        maxHeight: MAX_SOURCE_PX,
        imageSmoothingQuality: 'high',
      }) as HTMLCanvasElement | null
      return new Promise((resolve) => (canvas ? canvas.toBlob(resolve, 'image/png') : resolve(null)))
    },
  }
}
