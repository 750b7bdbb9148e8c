import { type MaybeComputedElementRef, useElementSize, useEventListener, useRafFn } from '@vueuse/core'
import { computed, ref } from 'vue'

const [SEGMENT_PX, GAP_PX] = [14, 4]
const [HALF, LITTLE] = [0.5, 0.8]

/** How far the page is scrolled, from 0 to 1. */
export function pageProgress(scrollTop: number, pageHeight: number, windowHeight: number): number {
  const most = pageHeight - windowHeight
  return most > 0 ? Math.min(1, Math.max(0, scrollTop / most)) : 0
}

export const meterSegmentCount = (widthPx: number) =>
  Math.max(1, Math.floor((widthPx + GAP_PX) / (SEGMENT_PX + GAP_PX)))

/** It drains on the way down, and is empty where the page asks whether to continue. */
export const liveSegmentCount = (progress: number, segments: number) => Math.ceil((1 - progress) * segments)

export const meterTone = (progress: number) => (progress < HALF ? 'mint' : progress < LITTLE ? 'yellow' : 'pink')

/** The page's health, drawn as a strip of segments. */
export function usePageMeter(strip: MaybeComputedElementRef) {
  const progress = ref(0)
  const { width } = useElementSize(strip)
  /** Scrolling tells more often than there are pictures. */
  const { resume, pause } = useRafFn(
    () => {
      pause()
      progress.value = pageProgress(scrollY, document.documentElement.scrollHeight, innerHeight)
    },
    { immediate: true },
  )
  useEventListener(window, ['scroll', 'resize'], resume, { passive: true })

  const segments = computed(() => meterSegmentCount(width.value))
  return {
    segments,
    live: computed(() => liveSegmentCount(progress.value, segments.value)),
    tone: computed(() => meterTone(progress.value)),
  }
}
