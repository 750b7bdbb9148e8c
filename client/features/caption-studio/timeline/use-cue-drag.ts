import { until } from '@vueuse/core'
import { shallowRef } from 'vue'
import type { ManifestCaption } from '../../../../shared/records/clip-manifest.ts'
import { capturePointer, DRAG_THRESHOLD_PX, dragSpan, releasePointer, type Span } from '../../editor/index.ts'
import { clampCue, MIN_CUE_SEC, neighbourBounds } from '../cues/cue-bounds.ts'

/** As long may the machine take to store a new time before the old one shows again. */
const STORE_MS = 1000

interface CueDragOptions {
  cues: () => readonly ManifestCaption[]
  durationSec: () => number
  secondsAt: (event: PointerEvent) => number
  canEdit: () => boolean
  onRetime: (index: number, span: Span) => void
}

interface Drag {
  kind: 'move' | 'start' | 'end'
  pointerId: number
  index: number
  span: Span
  fromX: number
  /** From the caption's start to where it was taken. */
  grabSec: number
  minSec: number
  maxSec: number
}

/** Captions on the timeline are moved as a whole or by one end, up to their neighbours. */
export function useCueDrag({ cues, durationSec, secondsAt, canEdit, onRetime }: CueDragOptions) {
  /** Where the caption that is being dragged stands now. */
  const dragged = shallowRef<Span & { index: number }>()
  let drag: Drag | undefined

  function start(kind: Drag['kind'], index: number, event: PointerEvent) {
    const cue = cues()[index]
    if (!cue || !canEdit() || event.button !== 0 || drag) return
    capturePointer(event)
    drag = {
      kind,
      pointerId: event.pointerId,
      index,
      span: { startSec: cue.startSec, endSec: cue.endSec },
      fromX: event.clientX,
      grabSec: secondsAt(event) - cue.startSec,
      ...neighbourBounds(cues(), index, durationSec()),
    }
  }

  function move(event: PointerEvent) {
    if (event.pointerId !== drag?.pointerId) return
    const isResting = dragged.value === undefined && Math.abs(event.clientX - drag.fromX) < DRAG_THRESHOLD_PX
    if (drag.kind === 'move' && isResting) return
    const span = dragSpan(drag.kind, drag.span, secondsAt(event), { ...drag, minLength: MIN_CUE_SEC })
    dragged.value = { ...span, index: drag.index }
  }

  async function end(event: PointerEvent) {
    if (event.pointerId !== drag?.pointerId) return
    releasePointer(event)
    const { index, span } = drag
    drag = undefined
    if (!dragged.value) return
    const wished = clampCue(cues(), index, dragged.value, durationSec())
    const dropped = { ...wished, index }
    dragged.value = dropped
    if (wished.startSec !== span.startSec || wished.endSec !== span.endSec) {
      onRetime(index, wished)
      await until(cues).changed({ timeout: STORE_MS })
    }
    if (dragged.value === dropped) dragged.value = undefined
  }

  return { dragged, start, listeners: { pointermove: move, pointerup: end, pointercancel: end } }
}
