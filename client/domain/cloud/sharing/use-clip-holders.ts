import { ref, shallowRef, watch } from 'vue'
import { cloudClipShareApi } from './clip-share-api.ts'

/** Who has a clip already: it isn't sent to them again. */
export function useClipHolders(cloudClipId: () => string | null | undefined) {
  const holders = shallowRef<ReadonlySet<string>>(new Set())
  /** The service didn't say. */
  const areUnknown = ref(false)
  const add = (userIds: readonly string[]) => (holders.value = new Set([...holders.value, ...userIds]))

  watch(
    cloudClipId,
    async (id) => {
      holders.value = new Set()
      areUnknown.value = false
      const answer = id ? await cloudClipShareApi().recipients(id) : { recipientIds: [] }
      if (id !== cloudClipId()) return
      areUnknown.value = answer === null
      add(answer?.recipientIds ?? [])
    },
    { immediate: true },
  )

  return { holders, areUnknown, add }
}
