import { computed, reactive, ref } from 'vue'
import { clampToBounds, dragSpan, handleBounds, type Span } from '../timeline/span.ts'

const TOLERANCE_SEC = 0.01

export type Trim = ReturnType<typeof useTrim>

/** The part of a clip that the player wants to keep. */
export function useTrim() {
  const startSec = ref(0)
  const endSec = ref(0)
  const durationSec = ref(0)

  const span = computed<Span>(() => ({ startSec: startSec.value, endSec: endSec.value }))
  const bounds = computed(() => handleBounds(span.value, durationSec.value))
  const isSet = computed(
    () => durationSec.value > 0 && (startSec.value > TOLERANCE_SEC || endSec.value < durationSec.value - TOLERANCE_SEC),
  )

  function reset(length = durationSec.value) {
    startSec.value = 0
    endSec.value = durationSec.value = length
  }

  return reactive({
    startSec,
    endSec,
    durationSec,
    bounds,
    isSet,
    reset,
    /** Call it when the file was loaded again. If its length is the same, the selection is kept. */
    fit(length: number) {
      if (Math.abs(length - durationSec.value) > TOLERANCE_SEC) reset(length)
    },
    setStart: (sec: number) => (startSec.value = clampToBounds(sec, bounds.value.start)),
    setEnd: (sec: number) => (endSec.value = clampToBounds(sec, bounds.value.end)),
    /** Moves the whole part, so that the point at which it was grabbed is at `atSec`. Returns its new start. */
    moveTo(atSec: number, grabSec: number) {
      const limits = { minSec: 0, maxSec: durationSec.value, minLength: 0, grabSec }
      const moved = dragSpan('move', span.value, atSec, limits)
      startSec.value = moved.startSec
      endSec.value = moved.endSec
      return moved.startSec
    },
  })
}
