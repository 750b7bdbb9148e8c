import { useDocumentVisibility, useIntervalFn } from '@vueuse/core'
import { computed, shallowRef, watch } from 'vue'
import { useI18n } from 'vue-i18n'
import { useClock } from '../../../core/time/clock.ts'
import type { NowPlaying, Profile } from '../../../domain/profiles/profile.ts'
import { useProfilesApi } from '../../../domain/profiles/profiles-api.ts'

const REFRESH_MS = 60_000
const MINUTE_MS = 60_000

/** What the player plays, asked for again while somebody looks at the page. */
export function useNowPlaying(profile: () => Profile | undefined) {
  const { t } = useI18n()
  const { getNowPlaying } = useProfilesApi()
  const clock = useClock()
  const visibility = useDocumentVisibility()
  const nowPlaying = shallowRef<NowPlaying>()

  const refreshing = useIntervalFn(refresh, REFRESH_MS, { immediate: false })
  async function refresh() {
    const asked = profile()
    if (!asked || visibility.value === 'hidden') return
    const answer = await getNowPlaying(asked.userId).catch(() => nowPlaying.value)
    if (asked !== profile()) return
    nowPlaying.value = answer || undefined
    if (!answer) refreshing.pause()
  }

  watch(
    profile,
    (user) => {
      nowPlaying.value = user?.nowPlaying ?? undefined
      if (nowPlaying.value) refreshing.resume()
      else refreshing.pause()
    },
    { immediate: true },
  )
  watch(visibility, (now) => now === 'visible' && refreshing.isActive.value && refresh())

  const playTime = computed(() => {
    const minutes = Math.floor((clock.value.getTime() - Date.parse(nowPlaying.value?.startedAt ?? '')) / MINUTE_MS)
    if (!(minutes >= 1)) return ''
    const [h, m] = [Math.floor(minutes / 60), minutes % 60]
    return h === 0 ? t('pages.profile.nowPlaying.minutes', { m }) : t('pages.profile.nowPlaying.hoursMinutes', { h, m })
  })

  return { nowPlaying, playTime }
}
