import { useIntervalFn } from '@vueuse/core'
import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { type PublishQuota, stylePackApi } from '../../../domain/style-packs/community-packs.ts'

/** How often the player may still publish, and how long the next time has to wait. */
export function usePublishQuota() {
  const session = useAuthenticationStore()
  const quota = shallowRef<PublishQuota & { arrivedMs: number }>()
  const nowMs = ref(Date.now())
  const waitSec = computed(() => {
    if (!quota.value) return 0
    const { waitSeconds, arrivedMs } = quota.value
    return Math.max(0, Math.ceil(waitSeconds - (nowMs.value - arrivedMs) / 1000))
  })

  const clock = useIntervalFn(
    () => {
      nowMs.value = Date.now()
      if (waitSec.value > 0) return
      clock.pause()
      if (quota.value?.publishesLeftToday === 0) void refresh()
    },
    1000,
    { immediate: false },
  )

  let isGone = false
  onScopeDispose(() => (isGone = true))

  async function refresh() {
    if (!session.isAuthenticated) return
    const answer = await stylePackApi.getPublishQuota()
    if (answer.status !== 'ok' || isGone) return
    nowMs.value = Date.now()
    quota.value = { ...answer.data, arrivedMs: nowMs.value }
    if (waitSec.value > 0) clock.resume()
  }

  return { quota, waitSec, refresh }
}
