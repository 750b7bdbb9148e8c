import { useWindowSize, watchDebounced } from '@vueuse/core'
import { computed, ref } from 'vue'
import { useRoute } from 'vue-router'
import { hasAds, isAdDockRequested } from '../../core/desktop/ad-space.ts'
import { isBarePage } from '../../core/navigation/route-meta.ts'
import { PHONE_LAYOUT_WIDTH, useIsMobile } from '../../core/screen/breakpoints.ts'
import { type AdSize, adSizes } from './ad-sizes.ts'

const RESIZE_DELAY_MS = 400
const WINDOW_EDGES_PX = 52
/** The caption below each. */
const CAPTION_PX = 24
const GAP_PX = 12

const { rail, railHeader, railMpu, railCompact } = adSizes
const layouts: readonly (readonly AdSize[])[] = [
  [railHeader, rail, railMpu],
  [rail, railMpu],
  [railHeader, rail],
  [railHeader, railCompact],
]

const heightOf = (slots: readonly AdSize[]) =>
  slots.reduce((sum, { height }) => sum + height + CAPTION_PX, GAP_PX * (slots.length - 1))

/** As many ads as fit below each other. */
export const railLayout = (windowHeight: number): readonly AdSize[] =>
  layouts.find((slots) => heightOf(slots) <= windowHeight - WINDOW_EDGES_PX) ?? [railCompact]

export function useRailLayout() {
  const { height } = useWindowSize()
  const settled = ref(height.value)
  watchDebounced(height, (next) => (settled.value = next), { debounce: RESIZE_DELAY_MS })
  return computed(() => railLayout(settled.value))
}

const STUDIOS = new Set<unknown>(['caption-studio', 'style-pack-editor'])
/** Pages with the dock in place of the rail. */
const DOCK_PAGES = new Set<unknown>(['create-profile'])

/** Where ads stand on this page. */
export function useAdPlaces() {
  const route = useRoute()
  const isShown = hasAds()
  const isNarrow = useIsMobile(PHONE_LAYOUT_WIDTH) // beside the rail, nothing would be left of the page
  return {
    hasRail: computed(() => isShown && !isNarrow.value && !isBarePage(route) && !DOCK_PAGES.has(route.name)),
    hasDock: computed(() => isShown && (STUDIOS.has(route.name) || DOCK_PAGES.has(route.name) || isAdDockRequested())),
  }
}
