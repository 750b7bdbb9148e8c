/*
 * Connects a canvas to the chart code, which is imported on demand, and turns pointer and keys
 * into a highlighted day. The loaded module is shared state that each chart watches, drawing
 * itself once it has both module and canvas. From then on, a new picture updates the chart and a
 * change of `at` moves the highlight.
 */
import { useAsyncState } from '@vueuse/core'
import { onBeforeUnmount, ref, shallowRef, watch, type Ref } from 'vue'
import type { ChartPicture } from './chart-picture.ts'
import type { DrawnChart } from './draw-chart.ts'

/** Shared by all charts: once the library is loaded for one of them, all are drawn. */
const {
  state: library,
  error: failure,
  isLoading,
  execute: loadLibrary,
} = useAsyncState<typeof import('./draw-chart.ts') | undefined>(() => import('./draw-chart.ts'), undefined, {
  immediate: false,
  onError: (error) => console.warn('No charts:', error),
})

/** Draws the picture on a canvas whenever it changes, and keeps track of the day under the pointer. */
export function useChart(canvas: Readonly<Ref<HTMLCanvasElement | null>>, picture: () => ChartPicture) {
  const chart = shallowRef<DrawnChart>()
  const at = ref(-1)

  // While a load is running or done, further charts don't start another. After a failure, the next
  // chart to be set up tries again.
  if (!library.value && !isLoading.value) void loadLibrary()
  watch([canvas, library] as const, ([element, known]) => {
    if (element && known && !chart.value) chart.value = known.drawChart(element, picture())
  })
  onBeforeUnmount(() => chart.value?.destroy())

  watch(picture, (next) => {
    at.value = -1
    chart.value?.update(next)
  })
  watch(at, (place) => chart.value?.light(place))

  const last = () => picture().labels.length - 1
  const steps: Readonly<Record<string, (from: number) => number>> = {
    ArrowLeft: (from) => Math.max(0, from - 1),
    ArrowRight: (from) => Math.min(last(), from + 1),
    Home: () => 0,
    End: last,
    Escape: () => -1,
  }

  return {
    failure,
    loadLibrary,
    chart,
    at,
    onPointer(event: PointerEvent) {
      at.value = chart.value?.placeAt(event.offsetX) ?? -1
    },
    onKey(event: KeyboardEvent) {
      const step = steps[event.key]
      // Escape without a highlighted day is left to the page, for example to close a dialog around
      // the chart.
      if (!step || (event.key === 'Escape' && at.value < 0)) return
      event.preventDefault()
      event.stopPropagation()
      // Without a highlighted day, keys start from the last one: of 30 days, ArrowLeft goes to 28
      // and ArrowRight to 29.
      at.value = step(at.value < 0 ? last() : at.value)
    },
  }
}
