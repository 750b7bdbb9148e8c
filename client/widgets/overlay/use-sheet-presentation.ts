import { computed } from 'vue'
import { isDesktop, isPhone } from '../../core/build.ts'
import { SHEET_WIDTH, useIsMobile } from '../../core/screen/breakpoints.ts'

/** Whether what opens here should be a bottom sheet: on phones, and in narrow browser windows. */
export function useSheetPresentation() {
  const isNarrow = useIsMobile(SHEET_WIDTH)
  return computed(() => isPhone() || (isNarrow.value && !isDesktop()))
}
