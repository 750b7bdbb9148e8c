import { computed } from 'vue'
import { isDesktop, isPhone } from '../../core/build.ts'
import { SHEET_WIDTH, useIsMobile } from '../../core/screen/breakpoints.ts'

/** Whether players may post from this device's own pictures and videos. */
export function useCanPostFromPhone() {
  const isNarrow = useIsMobile(SHEET_WIDTH)
  return computed(() => isPhone() || (isNarrow.value && !isDesktop()))
}
