import { computed, reactive, ref, shallowRef, type Ref } from 'vue'
import {
  type FacecamBorder,
  type FacecamCrop,
  type FacecamLayout,
  type FacecamPosition,
  normalizeFacecamCrop,
} from '../../../../../shared/facecam-layout.ts'
import { cornerPosition, facecamHeightFraction, nearestCorner, travelled } from './facecam-placement.ts'

/** The camera's place is designed for clips of this shape. */
export const CLIP_ASPECT = 16 / 9
const USUAL_PLACE = { corner: 'bottom-right', marginPercent: 0.02 } as const
const LEAST_CROP = 0.05
/** The largest difference at which two shares count as equal, because of rounding errors. */
const SAME = 1e-6
const WHOLE: FacecamCrop = { xPercent: 0, yPercent: 0, widthPercent: 1, heightPercent: 1 }

interface Point {
  x: number
  y: number
}

/**
 * The camera's layout while it is being edited. `cameraAspect` is the width of the whole picture divided by its height.
 */
export function useLayoutDraft(saved: () => FacecamLayout, cameraAspect: Readonly<Ref<number>>) {
  const widthPercent = ref(0)
  const crop = shallowRef<FacecamCrop>()
  const border = shallowRef<FacecamBorder>()
  /** Set when the player has moved the camera. Otherwise, it stays in its corner, whatever its size. */
  const placed = shallowRef<FacecamPosition>()

  const used = computed(() => crop.value ?? WHOLE)
  const aspect = computed(() => (cameraAspect.value * used.value.widthPercent) / used.value.heightPercent)
  const heightPercent = computed(() => facecamHeightFraction(widthPercent.value, aspect.value, CLIP_ASPECT))
  const position = computed(() => placed.value ?? inCorner(saved()))

  function inCorner({ corner, marginPercent }: Pick<FacecamLayout, 'corner' | 'marginPercent'>) {
    return cornerPosition(corner, widthPercent.value, marginPercent, aspect.value, CLIP_ASPECT)
  }

  function moveTo(next: FacecamPosition) {
    const { xPercent, yPercent } = position.value
    if (Math.hypot(next.xPercent - xPercent, next.yPercent - yPercent) > SAME) placed.value = next
  }

  return reactive({
    widthPercent,
    crop,
    used,
    border,
    aspect,
    heightPercent,
    position,
    begin() {
      const layout = saved()
      widthPercent.value = layout.widthPercent
      crop.value = layout.crop
      border.value = layout.border
      placed.value = layout.position
    },
    /** Ignores a part that is so small that it must be a mistake. */
    cropTo(from: Point, to: Point) {
      const [width, height] = [Math.abs(to.x - from.x), Math.abs(to.y - from.y)]
      if (width < LEAST_CROP || height < LEAST_CROP) return
      const [xPercent, yPercent] = [Math.min(from.x, to.x), Math.min(from.y, to.y)]
      crop.value = normalizeFacecamCrop({ xPercent, yPercent, widthPercent: width, heightPercent: height })
    },
    moveTo,
    /** `left` and `top` are shares of the clip. */
    dragTo: (left: number, top: number) =>
      moveTo({
        xPercent: travelled(left, 1 - widthPercent.value),
        yPercent: travelled(top, 1 - heightPercent.value),
      }),
    resetPosition: () => moveTo(inCorner(USUAL_PLACE)),
    finished(): FacecamLayout {
      const { corner, marginPercent } = saved()
      return {
        corner: placed.value ? nearestCorner(placed.value) : corner,
        widthPercent: widthPercent.value,
        marginPercent,
        ...(placed.value && { position: placed.value }),
        ...(crop.value && { crop: crop.value }),
        ...(border.value && { border: border.value }),
      }
    },
  })
}
export type LayoutDraft = ReturnType<typeof useLayoutDraft>
