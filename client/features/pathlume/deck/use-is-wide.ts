import { useMediaQuery } from '@vueuse/core'

/** From here on there is room for the large deck. */
export const useIsWide = () => useMediaQuery('(min-width: 1280px)')
