/*
 * Considers the tour once, when the studio is first ready, and marks it as seen only when it ends,
 * so leaving midway stores nothing.
 */
import { ref, watch } from 'vue'
import { markTourSeen, shouldShowTour } from '../../widgets/tour/tour-seen.ts'

const SEEN_KEY = 'kestova.captionStudio.tourSeen'

/** Shows a tour when the player first opens the studio. */
export function useStudioTour(isStudioReady: () => boolean, onShow: () => void) {
  const isOn = ref(false)
  let isConsidered = false

  watch(
    isStudioReady,
    (isReady) => {
      // Later changes of readiness don't bring the tour up again.
      if (!isReady || isConsidered) return
      isConsidered = true
      isOn.value = shouldShowTour(SEEN_KEY)
      if (isOn.value) onShow()
    },
    { immediate: true },
  )

  return {
    isOn,
    end() {
      isOn.value = false
      markTourSeen(SEEN_KEY)
    },
  }
}
