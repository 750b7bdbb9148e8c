import { computed, type ComputedRef } from 'vue'
import { useI18n } from 'vue-i18n'
import { useClock } from './clock.ts'
import { formatCompactTime } from './relative-time.ts'

const JUST_NOW_MS = 60_000

/** When a post or comment was written: "Just now", "5m", "Tue", "Mar 4". */
export function useRelativeStamp(time: () => string): ComputedRef<string> {
  const { t, locale } = useI18n()
  const clock = useClock()
  return computed(() => {
    const isNew = clock.value.getTime() - Date.parse(time()) < JUST_NOW_MS
    return isNew ? t('social.postCard.justNow') : formatCompactTime(time(), locale.value, clock.value)
  })
}
