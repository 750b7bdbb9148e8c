import Cropper from 'cropperjs'
import 'cropperjs/dist/cropper.css'
import { type CropBox, outputSizeOf, type SizeLimits } from './crop-box.ts'
import './picture-cropper.css'

const STEP_PX = 10
/** Browsers draw nothing that is much larger. */
const MAX_SOURCE_PX = 8192
const ARROWS: Readonly<Record<string, readonly [across: number, down: number]>> = {
  ArrowLeft: [-STEP_PX, 0],
  ArrowRight: [STEP_PX, 0],
  ArrowUp: [0, -STEP_PX],
  ArrowDown: [0, STEP_PX],
}

export type PictureCropper = ReturnType<typeof createPictureCropper>

/** Lays a box over the picture that fingers, mouse and arrow keys move. */
export function createPictureCropper(image: HTMLImageElement, aspectRatio = Number.NaN) {
  const cropper = new Cropper(image, {
    aspectRatio,
    viewMode: 1, // the box stays on the picture
    dragMode: 'move',
    autoCropArea: 1,
    responsive: true,
    restore: false,
    guides: true,
    center: true,
    highlight: false,
    background: false,
    toggleDragModeOnDblclick: false,
    checkOrientation: false, // browsers turn photos upright by themselves
  })

  return {
    turn: (degrees: number) => void cropper.rotate(degrees),
    reset: () => void cropper.reset(),
    stop: () => void cropper.destroy(),
    box: (): CropBox => cropper.getData(),

    /** Arrows move the box; with Shift they resize it. */
    steer(event: KeyboardEvent) {
      const arrow = ARROWS[event.key]
      if (!arrow) return
      event.preventDefault()
      const [across, down] = arrow
      const { left, top, width, height } = cropper.getCropBoxData()
      if (!event.shiftKey) cropper.setCropBoxData({ left: left + across, top: top + down })
      else cropper.setCropBoxData(across ? { width: width + across } : { height: height + down })
    },

    /** Nothing while the picture is not ready, or when the browser cannot draw one that large. */
    async toPng(limits: SizeLimits): Promise<Blob | null> {
      const canvas = cropper.getCroppedCanvas({
        ...outputSizeOf(cropper.getData(), limits),
        // These count for the whole picture, of which a part is cut out then.
        maxWidth: MAX_SOURCE_PX,
        maxHeight: MAX_SOURCE_PX,
        imageSmoothingQuality: 'high',
      }) as HTMLCanvasElement | null
      return new Promise((resolve) => (canvas ? canvas.toBlob(resolve, 'image/png') : resolve(null)))
    },
  }
}
