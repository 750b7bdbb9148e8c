import { useEventListener } from '@vueuse/core'
import { computed, ref, shallowRef, watch } from 'vue'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { type CreatorStatus, mayApply, useCreatorsApi } from '../../domain/creators/creators-api.ts'

/** What the page offers the viewer. */
export type CreatorOffer = CreatorStatus['state'] | 'LOGGED_OUT' | 'FAILED' | 'LOADING'

/** Where the viewer stands; asked anew for each player who signs in. */
export function useCreatorStatus() {
  const session = useAuthenticationStore()
  const { getMyStatus } = useCreatorsApi()
  const userId = computed(() => session.currentUser?.userId)
  const status = shallowRef<CreatorStatus>()
  const hasFailed = ref(false)

  async function load() {
    const asker = userId.value
    if (!asker) {
      status.value = undefined
      return
    }
    hasFailed.value = false
    try {
      const answer = await getMyStatus()
      if (asker === userId.value) status.value = answer
    } catch {
      if (asker === userId.value) hasFailed.value = true
    }
  }
  watch(
    userId,
    () => {
      status.value = undefined
      void load()
    },
    { immediate: true },
  )

  // Staff may have decided meanwhile.
  useEventListener(window, 'focus', load)

  const offer = computed<CreatorOffer>(() => {
    if (!userId.value) return 'LOGGED_OUT'
    if (!status.value) return hasFailed.value ? 'FAILED' : 'LOADING'
    return mayApply(status.value) ? 'NOT_APPLIED' : status.value.state
  })
  return { status, offer, load }
}
export type CreatorStanding = ReturnType<typeof useCreatorStatus>
