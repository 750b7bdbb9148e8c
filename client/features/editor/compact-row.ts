import { useResizeObserver } from '@vueuse/core'
import { computed, nextTick, ref, watch, type ShallowRef } from 'vue'

type Row = Readonly<ShallowRef<HTMLElement | null>>

/**
 * How many steps of shortening a row needs so that everything fits side by side. Measured again when `content` changes.
 */
export function useCompactSteps(row: Row, content: () => unknown, steps: number) {
  const step = ref(0)
  /** For each step, the width that the row needed before it was shortened further. */
  const neededPx: number[] = []

  async function measure(): Promise<void> {
    const element = row.value
    if (!element) return
    const { clientWidth, scrollWidth } = element
    if (clientWidth >= (neededPx[step.value - 1] ?? Infinity)) step.value--
    else if (scrollWidth > clientWidth && step.value < steps) neededPx[step.value++] = scrollWidth
    else return
    await nextTick()
    await measure()
  }

  useResizeObserver(row, measure)
  watch(content, async () => {
    step.value = 0
    await nextTick()
    await measure()
  })
  return step
}

/** True if the labels in the row don't fit side by side, so that its buttons should only show icons. */
export function useCompactRow(row: Row, content: () => unknown) {
  const step = useCompactSteps(row, content, 1)
  return computed(() => step.value > 0)
}
