import { createSharedComposable, useNow } from '@vueuse/core'

const TICK_MS = 30_000

/** The time for "5 minutes ago", the same on the whole screen. It stands still while nobody looks at it. */
export const useClock = createSharedComposable(() => useNow({ interval: TICK_MS }))
