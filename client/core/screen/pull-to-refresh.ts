import { useEventListener } from '@vueuse/core'
import { readonly, ref } from 'vue'
import { hasOverlay } from '../navigation/back-dismiss.ts'

const THRESHOLD_PX = 70
const LONGEST_PULL_PX = 110
/** How far the page follows the finger. */
const RESISTANCE = 0.5

// A page under a sheet stands still, at its top as far as the window can tell.
const isAtTop = () => !hasOverlay.value && window.scrollY <= 0

/** Drawing the page down from its top refreshes it. */
export function usePullToRefresh(refresh: () => Promise<unknown>) {
  const pullDistance = ref(0)
  const refreshing = ref(false)
  let startY: number | undefined

  function onStart({ touches }: TouchEvent) {
    startY = refreshing.value || !isAtTop() ? undefined : touches[0]?.clientY
  }

  function onMove({ touches }: TouchEvent) {
    const y = touches[0]?.clientY
    if (startY === undefined || y === undefined || refreshing.value) return
    pullDistance.value = isAtTop() ? Math.min(LONGEST_PULL_PX, Math.max(0, y - startY) * RESISTANCE) : 0
  }

  async function onEnd() {
    const isDue = pullDistance.value >= THRESHOLD_PX && !refreshing.value
    startY = undefined
    pullDistance.value = 0
    if (!isDue) return
    refreshing.value = true
    try {
      await refresh()
    } finally {
      refreshing.value = false
    }
  }

  useEventListener(window, 'touchstart', onStart, { passive: true })
  useEventListener(window, 'touchmove', onMove, { passive: true })
  useEventListener(window, ['touchend', 'touchcancel'], onEnd, { passive: true })

  return { pullDistance: readonly(pullDistance), refreshing: readonly(refreshing), thresholdPx: THRESHOLD_PX }
}
