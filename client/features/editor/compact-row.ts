import { useResizeObserver } from '@vueuse/core'
import { computed, nextTick, ref, watch, type ShallowRef } from 'vue'

type Row = Readonly<ShallowRef<HTMLElement | null>>

/**
 * How many of the row's `steps` to fewer words it takes until all fits beside each other. `content` changes with the
 * words.
 */
export function useCompactSteps(row: Row, content: () => unknown, steps: number) {
  const step = ref(0)
  /** The width that the row takes at each step. */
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

/** True while the row's words don't fit beside each other, so that its buttons show their icons only. */
export function useCompactRow(row: Row, content: () => unknown) {
  const step = useCompactSteps(row, content, 1)
  return computed(() => step.value > 0)
}
