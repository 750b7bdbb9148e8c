import { computed } from 'vue'
import { isDesktop, isPhone } from '../../core/build.ts'
import { SHEET_WIDTH, useIsMobile } from '../../core/screen/breakpoints.ts'

/** Whether dialogs and menus open as bottom sheets: on phones, and in narrow browser windows. */
export function useSheetPresentation() {
  const isNarrow = useIsMobile(SHEET_WIDTH)
  return computed(() => isPhone() || (isNarrow.value && !isDesktop()))
}
