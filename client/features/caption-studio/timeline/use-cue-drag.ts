import { until } from '@vueuse/core'
import { computed, shallowRef } from 'vue'
import type { ManifestCaption } from '../../../../shared/records/clip-manifest.ts'
import { capturePointer, DRAG_THRESHOLD_PX, dragSpan, releasePointer, type Span } from '../../editor/index.ts'
import { clampCue, MIN_CUE_SEC, neighbourBounds } from '../cues/cue-bounds.ts'

/** If the host hasn't stored a new time after this long, the old one is shown again. */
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
  /** The distance from the caption's start to the point at which it was grabbed. */
  grabSec: number
  /** False until the pointer has moved a little, so that a click only selects the caption. */
  isMoving: boolean
  minSec: number
  maxSec: number
}

const spanOf = ({ startSec, endSec }: Span): Span => ({ startSec, endSec })
const isSame = (a: Span | undefined, b: Span) => a?.startSec === b.startSec && a.endSec === b.endSec

/** Moves captions on the timeline as a whole or by one end, up to their neighbours. */
export function useCueDrag({ cues, durationSec, secondsAt, canEdit, onRetime }: CueDragOptions) {
  /** The new time of a moved caption, shown until it is stored. */
  const moved = shallowRef<Span & { index: number }>()
  const shownCues = computed(() =>
    cues().map((cue, index) => (moved.value?.index === index ? { ...cue, ...spanOf(moved.value) } : cue)),
  )
  let drag: Drag | undefined

  async function place(index: number, span: Span) {
    const target = { ...span, index }
    moved.value = target
    if (!isSame(cues()[index], span)) {
      onRetime(index, span)
      await until(() => isSame(cues()[index], span)).toBe(true, { timeout: STORE_MS })
    }
    if (moved.value === target) moved.value = undefined
  }

  function start(kind: Drag['kind'], index: number, event: PointerEvent) {
    const cue = shownCues.value[index]
    if (!cue || !canEdit() || event.button !== 0 || drag) return
    capturePointer(event)
    drag = {
      kind,
      pointerId: event.pointerId,
      index,
      span: spanOf(cue),
      fromX: event.clientX,
      grabSec: secondsAt(event) - cue.startSec,
      isMoving: kind !== 'move',
      ...neighbourBounds(cues(), index, durationSec()),
    }
  }

  function move(event: PointerEvent) {
    if (event.pointerId !== drag?.pointerId) return
    if (!drag.isMoving && Math.abs(event.clientX - drag.fromX) < DRAG_THRESHOLD_PX) return
    drag.isMoving = true
    const span = dragSpan(drag.kind, drag.span, secondsAt(event), { ...drag, minLength: MIN_CUE_SEC })
    moved.value = { ...span, index: drag.index }
  }

  function end(event: PointerEvent) {
    if (event.pointerId !== drag?.pointerId) return
    releasePointer(event)
    const { index, isMoving } = drag
    drag = undefined
    if (isMoving && moved.value) void place(index, clampCue(cues(), index, moved.value, durationSec()))
  }

  return { shownCues, place, start, listeners: { pointermove: move, pointerup: end, pointercancel: end } }
}
