/*
 * Takes what is being played from the profile, refreshes it at an interval while the page is
 * visible, and derives a translated playing time from the shared clock.
 */
import { computed, shallowRef, watch } from 'vue'
import { useI18n } from 'vue-i18n'
import { useWhileVisible } from '../../../core/screen/while-visible.ts'
import { useClock } from '../../../core/time/clock.ts'
import type { NowPlaying, Profile } from '../../../domain/profiles/profile.ts'
import { useProfilesApi } from '../../../domain/profiles/profiles-api.ts'

const REFRESH_MS = 60_000
const MINUTE_MS = 60_000

/** What the player is playing. It is loaded again regularly while the page is visible. */
export function useNowPlaying(profile: () => Profile | undefined) {
  const { t } = useI18n()
  const { getNowPlaying } = useProfilesApi()
  const clock = useClock()
  const nowPlaying = shallowRef<NowPlaying>()
  watch(profile, (user) => (nowPlaying.value = user?.nowPlaying ?? undefined), { immediate: true })

  async function refresh() {
    const asked = profile()
    // Nothing is requested while nothing is being played. Polling resumes once a newer profile
    // brings a value.
    if (!asked || !nowPlaying.value) return
    const answer = await getNowPlaying(asked.userId).catch(() => nowPlaying.value)
    // An answer that arrives after the profile was replaced is dropped. A failed request keeps the
    // current value.
    if (asked === profile()) nowPlaying.value = answer || undefined
  }
  useWhileVisible(refresh, REFRESH_MS)

  const playTime = computed(() => {
    const minutes = Math.floor((clock.value.getTime() - Date.parse(nowPlaying.value?.startedAt ?? '')) / MINUTE_MS)
    // Written as a negation so that NaN, from a missing or unreadable start time, also gives no
    // text.
    if (!(minutes >= 1)) return ''
    // 135 minutes become 2 hours and 15 minutes.
    const [h, m] = [Math.floor(minutes / 60), minutes % 60]
    return h === 0 ? t('pages.profile.nowPlaying.minutes', { m }) : t('pages.profile.nowPlaying.hoursMinutes', { h, m })
  })

  return { nowPlaying, playTime }
}
