/*
 * Reads the publishing quota and counts its waiting time down locally, without asking the service
 * each second. New data restarts the clock through the watcher; when the wait is over, the clock
 * pauses, and the quota is read again if no publishes were left.
 */
import { useIntervalFn } from '@vueuse/core'
import { computed, ref, watch } from 'vue'
import { useRead } from '../../../core/service/use-read.ts'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { stylePackApi } from '../../../domain/style-packs/community-packs.ts'

/** How often the player can still publish, and how long they must wait for the next time. */
export function usePublishQuota() {
  const session = useAuthenticationStore()
  const read = useRead(async () => {
    const answer = session.isAuthenticated ? await stylePackApi.getPublishQuota() : undefined
    if (answer?.status !== 'ok') return { status: 'error' } as const
    return { status: 'ok', data: { ...answer.data, arrivedMs: Date.now() } } as const
  })
  const nowMs = ref(Date.now())
  const waitSec = computed(() => {
    if (!read.data) return 0
    const { waitSeconds, arrivedMs } = read.data
    // With 90 seconds to wait and 30.5 seconds since the answer arrived, 59.5 remain, shown as 60.
    return Math.max(0, Math.ceil(waitSeconds - (nowMs.value - arrivedMs) / 1000))
  })

  const clock = useIntervalFn(
    () => {
      nowMs.value = Date.now()
      if (waitSec.value > 0) return
      clock.pause()
      if (read.data?.publishesLeftToday === 0) void read.refresh()
    },
    1000,
    { immediate: false },
  )
  // Runs synchronously, so `waitSec` is already right for a caller that has just awaited
  // `refresh`.
  watch(
    () => read.data,
    (quota) => {
      // Without this, the time since the last tick of a paused clock would distort the new wait.
      nowMs.value = quota?.arrivedMs ?? nowMs.value
      if (waitSec.value > 0) clock.resume()
    },
    { flush: 'sync' },
  )

  return { quota: computed(() => read.data), waitSec, refresh: read.refresh }
}
