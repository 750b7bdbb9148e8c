/*
 * Turns pointer events into a draft style that is drawn in place of the stored one. `start`
 * remembers where the caption was grabbed, `move` recalculates the draft from the stored style,
 * and `end` hands the result to `onDone` once. The caller binds `start` and the returned
 * listeners; events of other pointers are ignored.
 */
import { nextTick, onScopeDispose, ref, shallowRef, watch } from 'vue'
import type { CaptionStyle } from '../../../../shared/captions/caption-style.ts'
import type { ResolvedCaptionStyle } from '../../../../shared/captions/resolved-style.ts'
import { captionBoxWidthAt, captionOffsetsAt, captionPlacement } from '../../../domain/captions/caption-preview.ts'
import { capturePointer, DRAG_THRESHOLD_PX, releasePointer } from '../../editor/index.ts'

interface CaptionDragOptions {
  /** The picture under the caption. */
  picture: () => Element | null | undefined
  style: () => ResolvedCaptionStyle
  canDrag: () => boolean
  onDraw: () => void
  onDone: (changes: CaptionStyle) => void
}

interface Drag {
  kind: 'move' | 'resize'
  pointerId: number
  fromX: number
  fromY: number
  /** The distance between the caption's anchor and the pointer. */
  grab: { x: number; y: number }
}

/** Lets the pointer move a caption and change its width. The changed style is drawn until it has been stored. */
export function useCaptionDrag({ picture, style, canDrag, onDraw, onDone }: CaptionDragOptions) {
  const draft = shallowRef<CaptionStyle>()
  const isDragging = ref(false)
  let drag: Drag | undefined

  // A new stored style replaces the draft, but not during a drag, where the caption would jump
  // away from the pointer.
  watch(style, () => {
    if (!drag) draft.value = undefined
  })

  /** The pointer's position, as fractions of the picture. */
  function pointOf({ clientX, clientY }: PointerEvent) {
    const { left = 0, top = 0, width = 0, height = 0 } = picture()?.getBoundingClientRect() ?? {}
    // A missing or collapsed picture gives 0 instead of a division by zero.
    return { x: width > 0 ? (clientX - left) / width : 0, y: height > 0 ? (clientY - top) / height : 0 }
  }

  function start(kind: Drag['kind'], event: PointerEvent) {
    if (!canDrag() || event.button !== 0 || drag) return
    event.stopPropagation()
    event.preventDefault()
    capturePointer(event)
    const { x, y } = pointOf(event)
    const { leftPercent, topPercent } = captionPlacement(style())
    // Keeps the caption from jumping to the pointer: grabbed at x 0.6 with its anchor at 50
    // percent, it stays 0.1 to the pointer's left.
    const grab = { x: x - leftPercent / 100, y: y - topPercent / 100 }
    drag = { kind, pointerId: event.pointerId, fromX: event.clientX, fromY: event.clientY, grab }
  }

  async function move(event: PointerEvent) {
    if (event.pointerId !== drag?.pointerId) return
    const distance = Math.hypot(event.clientX - drag.fromX, event.clientY - drag.fromY)
    // Only the beginning of a drag needs the distance; afterwards the caption can also be moved
    // back to where it started.
    if (!isDragging.value && distance < DRAG_THRESHOLD_PX) return
    isDragging.value = true
    const { x, y } = pointOf(event)
    draft.value =
      drag.kind === 'move'
        ? captionOffsetsAt(style(), { x: x - drag.grab.x, y: y - drag.grab.y })
        : { boxWidthPercent: captionBoxWidthAt(style(), x) }
    // `onDraw` runs once Vue has updated the page with the new draft.
    await nextTick()
    onDraw()
  }

  // A click without movement stores nothing. After a drag the draft stays, so the old style
  // doesn't flash up before the new one arrives.
  function finish() {
    const isMoved = isDragging.value
    drag = undefined
    isDragging.value = false
    if (isMoved && draft.value) onDone(draft.value)
  }

  function end(event: PointerEvent) {
    if (event.pointerId !== drag?.pointerId) return
    releasePointer(event)
    finish()
  }
  // If the component goes away during a drag, the last draft is still handed over.
  onScopeDispose(finish)

  return { draft, isDragging, start, listeners: { pointermove: move, pointerup: end, pointercancel: end } }
}
