import { computed, ref, shallowRef } from 'vue'
import { stretchOffset, type Detent } from './sheet-geometry.ts'

const VELOCITY_WINDOW_MS = 100

interface Sample {
  readonly y: number
  readonly time: number
}

/** A drag of a bottom sheet, by its handle or its content. `offset` is undefined while it isn't dragged. */
export function useSheetDrag({
  restingOffset,
  detents,
  onRelease,
}: {
  restingOffset: () => number
  detents: () => readonly Detent[]
  onRelease: (release: { offset: number; velocity: number }) => void
}) {
  const drag = shallowRef<{ startY: number; base: number }>()
  const offset = ref(0)
  let samples: Sample[] = []

  function start(sample: Sample) {
    const base = restingOffset()
    drag.value = { startY: sample.y, base }
    offset.value = base
    samples = [sample]
  }

  function move(sample: Sample) {
    if (!drag.value) return
    samples.push(sample)
    while (samples.length > 2 && sample.time - (samples[0]?.time ?? 0) > VELOCITY_WINDOW_MS) samples.shift()
    const { startY, base } = drag.value
    const raw = base + sample.y - startY
    // Above its highest resting position, the sheet only follows a part of the way.
    offset.value = detents().includes('full') ? stretchOffset(raw) : base + stretchOffset(raw - base)
  }

  function end() {
    if (!drag.value) return
    drag.value = undefined
    const [first, last] = [samples[0], samples.at(-1)]
    const span = first && last ? last.time - first.time : 0
    onRelease({ offset: offset.value, velocity: first && last && span > 0 ? (last.y - first.y) / span : 0 })
  }

  const isDragging = computed(() => drag.value !== undefined)
  return { offset, isDragging, start, move, end, cancel: () => (drag.value = undefined) }
}
