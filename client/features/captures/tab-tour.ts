import { onMounted, ref } from 'vue'

const TOUR_KEY = 'kestova.content.tourSeen'

/** The first time, the page shows what each tab holds. */
export function useTabTour() {
  const isOn = ref(false)

  // The tour comes with the viewer, which is thus at hand before the first clip is opened.
  onMounted(async () => {
    const { shouldShowTour } = await import('../editor/index.ts')
    isOn.value = shouldShowTour(TOUR_KEY)
  })

  return {
    isOn,
    async end() {
      isOn.value = false
      const { markTourSeen } = await import('../editor/index.ts')
      markTourSeen(TOUR_KEY)
    },
  }
}
