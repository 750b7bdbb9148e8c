import { shallowRef } from 'vue'
import { useGuestGate } from '../../../core/session/guest-gate.ts'
import type { LibraryItem } from '../../../domain/captures/items.ts'
import { settleCloudCopy } from '../../../domain/cloud/index.ts'
import { useShareNotice } from '../../../domain/cloud/sharing/use-share-notice.ts'
import type { CloudActions } from '../cloud/cloud-actions.ts'

/** Shares captures with friends, from their cards and from the viewer. */
export function useSharing(cloudActions: CloudActions) {
  const { requireAccount } = useGuestGate()
  /** The item for which the share sheet is open. */
  const item = shallowRef<LibraryItem>()

  return {
    item,
    tellResult: useShareNotice(),
    open(next: LibraryItem) {
      if (requireAccount('share_clip')) item.value = next
    },
    close() {
      item.value = undefined
    },
    /** If the item is already being uploaded, this waits for that. */
    async ensureCloud(wanted: LibraryItem) {
      if (!cloudActions.isSaving(wanted.id)) return cloudActions.save(wanted)
      return (await settleCloudCopy(wanted)).cloudClipId
    },
  }
}
