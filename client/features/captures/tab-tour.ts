/*
 * Shows the tour of the tab until it is ended, and then marks it as seen.
 */
import { ref } from 'vue'
import { markTourSeen, shouldShowTour } from '../../widgets/tour/tour-seen.ts'

const TOUR_KEY = 'kestova.content.tourSeen'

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
