import { shallowRef, watch } from 'vue'
import { useI18n } from 'vue-i18n'
import type { Abilities } from './abilities.ts'
import { markTourSeen, shouldShowTour, type TourStep } from './tour/tour-seen.ts'

const SEEN_KEY = 'kestova.preview.tourSeen'

/** Shows the trim editor once to who sees it for the first time. Steps without anything to show are left out. */
export function useEditorTour(isEditorReady: () => boolean, can: () => Abilities) {
  const { t } = useI18n()
  const steps = shallowRef<readonly TourStep[]>()

  function stepsOfNow(): TourStep[] {
    const { captions, style, post, download, saveToCloud, removeFromCloud } = can()
    const shown = [
      ...(captions || style ? ['edit'] : []),
      'bottom',
      ...(post || download || saveToCloud || removeFromCloud ? ['side'] : []),
      'trim',
    ]
    return shown.map((name) => ({
      target: `lb-${name}`,
      title: t(`pages.captures.lightbox.tour.${name}Title`),
      body: t(`pages.captures.lightbox.tour.${name}Body`),
    }))
  }

  watch(
    isEditorReady,
    (isReady) => {
      if (isReady && !steps.value && shouldShowTour(SEEN_KEY)) steps.value = stepsOfNow()
    },
    { immediate: true },
  )

  function finish() {
    markTourSeen(SEEN_KEY)
    steps.value = undefined
  }

  return { steps, finish }
}
