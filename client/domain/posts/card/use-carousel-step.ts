import { useTimeoutFn } from '@vueuse/core'
import { ref, shallowRef, watch } from 'vue'
import { scrollMotion } from '../../../core/screen/motion.ts'

/** A scroll that has come to rest tells no more. */
const SETTLED_MS = 120

/**
 * Steps through slides that lie side by side in a scrolling track, each as wide as the track. It begins where `memory` has
 * it, and notes there which slide the player has chosen.
 */
export function useCarouselStep(count: () => number, memory: { slide: number }) {
  const trackEl = shallowRef<HTMLElement | null>(null)
  const activeIndex = ref(memory.slide)

  function shownIndex(): number | undefined {
    const { scrollLeft = 0, clientWidth = 0 } = trackEl.value ?? {}
    return clientWidth > 0 ? Math.round(scrollLeft / clientWidth) : undefined
  }

  const settle = useTimeoutFn(
    () => {
      const index = shownIndex() ?? -1
      if (index >= 0 && index < count()) activeIndex.value = index
    },
    SETTLED_MS,
    { immediate: false },
  )

  function step(delta: number) {
    const from = shownIndex()
    const target = Math.min(count() - 1, Math.max(0, (from ?? activeIndex.value) + delta))
    if (!trackEl.value || from === undefined) {
      activeIndex.value = target
      return
    }
    const left = target * trackEl.value.clientWidth
    trackEl.value.scrollTo({ left, behavior: scrollMotion() })
  }

  watch(
    count,
    (size) => {
      if (activeIndex.value >= size) activeIndex.value = Math.max(0, size - 1)
    },
    { immediate: true },
  )
  watch(activeIndex, (index) => (memory.slide = index))
  watch(trackEl, (track) => track && (track.scrollLeft = activeIndex.value * track.clientWidth), { flush: 'post' })

  return {
    trackEl,
    activeIndex,
    onTrackScroll: () => settle.start(),
    step,
    onTrackKey(event: KeyboardEvent) {
      const delta = { ArrowRight: 1, ArrowLeft: -1 }[event.key]
      if (!delta) return
      event.preventDefault()
      step(delta)
    },
  }
}
