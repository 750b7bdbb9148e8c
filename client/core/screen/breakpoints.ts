import { useMediaQuery } from '@vueuse/core'

/** Widths in pixels at which screens change their shape. */
const MOBILE_WIDTH = 600
export const SHEET_WIDTH = 640
export const PHONE_LAYOUT_WIDTH = 768

/** True while the window is at most that wide. */
export const useIsMobile = (width = MOBILE_WIDTH) => useMediaQuery(`(max-width: ${width}px)`)
