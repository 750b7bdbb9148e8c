import { useMediaQuery } from '@vueuse/core'

/** Whether there is enough room for the large deck. */
export const useIsWide = () => useMediaQuery('(min-width: 1280px)')
