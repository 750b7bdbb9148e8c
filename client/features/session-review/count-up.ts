import { useIntervalFn } from '@vueuse/core'
import { ref } from 'vue'
import { motionReduced } from '../../core/screen/motion.ts'

const COUNT_UP_MS = 700
const COUNT_UP_MAX_STEPS = 20

/** Counts up to a number once, within a moment. Shows it at once if the player wants reduced motion. */
export function useCountUp(total: number) {
  const step = Math.ceil(total / COUNT_UP_MAX_STEPS)
  const shown = ref(motionReduced() ? total : 0)
  const { pause } = useIntervalFn(
    () => {
      shown.value = Math.min(total, shown.value + step)
      if (shown.value === total) pause()
    },
    COUNT_UP_MS / Math.ceil(total / step),
    { immediate: shown.value < total },
  )
  return shown
}
