import { computed, reactive, ref, watch } from 'vue'
import { isRecord } from '../../../shared/is-record.ts'
import { useIsMobile } from '../../core/screen/breakpoints.ts'
import { readStoredJson, writeStored } from '../../core/stored-values.ts'

const LAYOUT_KEY = 'kestova.captionStudio.layout'
/** Up to this width, there is too little room for the clip's picture beside its details. */
const NARROW_WIDTH = 1099

/** Which panels beside the picture are collapsed. This is stored on the machine. */
export function useStudioLayout() {
  const stored = readStoredJson(LAYOUT_KEY)
  const isStored = (name: string) => isRecord(stored) && stored[name] === true
  const layout = reactive({
    detailsCollapsed: isStored('detailsCollapsed'),
    captionsCollapsed: isStored('captionsCollapsed'),
  })
  watch(layout, () => writeStored(LAYOUT_KEY, JSON.stringify(layout)))

  const isNarrow = useIsMobile(NARROW_WIDTH)
  const openedOnNarrow = ref(false)
  watch(isNarrow, () => (openedOnNarrow.value = false))

  function showDetails() {
    openedOnNarrow.value = true
    layout.detailsCollapsed = false
  }

  return reactive({
    hasDetails: computed(() => !layout.detailsCollapsed && (!isNarrow.value || openedOnNarrow.value)),
    hasCaptions: computed(() => !layout.captionsCollapsed),
    showDetails,
    showAll: () => Object.assign(layout, { detailsCollapsed: false, captionsCollapsed: false }),
    showCaptions: () => (layout.captionsCollapsed = false),
    hideCaptions: () => (layout.captionsCollapsed = true),
  })
}
