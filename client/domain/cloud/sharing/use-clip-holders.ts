import { computed, shallowRef, watch } from 'vue'
import { useRead } from '../../../core/service/use-read.ts'
import { cloudClipShareApi } from './clip-share-api.ts'

/** Who has a clip already: it isn't sent to them again. */
export function useClipHolders(cloudClipId: () => string | null | undefined) {
  const read = useRead(
    async () => {
      const id = cloudClipId()
      const known = id ? await cloudClipShareApi().recipients(id) : { recipientIds: [] }
      return known ? { status: 'ok' as const, data: known.recipientIds } : { status: 'error' as const }
    },
    { by: cloudClipId },
  )
  /** Those to whom it went since. */
  const added = shallowRef<readonly string[]>([])
  watch(cloudClipId, () => (added.value = []))

  return {
    holders: computed<ReadonlySet<string>>(() => new Set([...(read.data ?? []), ...added.value])),
    /** The service didn't say. */
    areUnknown: computed(() => read.status === 'error'),
    add: (userIds: readonly string[]) => (added.value = [...added.value, ...userIds]),
  }
}
