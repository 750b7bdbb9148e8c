import { ref } from 'vue'
import { markTourSeen, shouldShowTour } from '../../widgets/tour/tour-seen.ts'

const TOUR_KEY = 'kestova.content.tourSeen'

/** The first time, the page shows what each tab holds. */
export function useTabTour() {
  const isOn = ref(shouldShowTour(TOUR_KEY))

  return {
    isOn,
    end() {
      isOn.value = false
      markTourSeen(TOUR_KEY)
    },
  }
}
