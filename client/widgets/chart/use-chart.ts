import { onBeforeUnmount, onMounted, ref, shallowRef, watch, type Ref } from 'vue'
import type { ChartPicture } from './chart-picture.ts'
import type { DrawnChart } from './draw-chart.ts'

/** Keeps a canvas in step with its picture, and knows which place of it is pointed at. */
export function useChart(canvas: Readonly<Ref<HTMLCanvasElement | null>>, picture: () => ChartPicture) {
  const chart = shallowRef<DrawnChart>()
  const at = ref(-1)
  let isGone = false

  onMounted(async () => {
    const { drawChart } = await import('./draw-chart.ts')
    if (!isGone && canvas.value) chart.value = drawChart(canvas.value, picture())
  })
  onBeforeUnmount(() => {
    isGone = true
    chart.value?.destroy()
  })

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
    chart,
    at,
    onPointer(event: PointerEvent) {
      at.value = chart.value?.placeAt(event.offsetX) ?? -1
    },
    onKey(event: KeyboardEvent) {
      const step = steps[event.key]
      if (!step || (event.key === 'Escape' && at.value < 0)) return
      event.preventDefault()
      event.stopPropagation()
      at.value = step(at.value < 0 ? last() : at.value)
    },
  }
}
