import type { UploadResult } from '../../../../shared/records/library.ts'
import { isClip, type LibraryItem } from '../../../domain/captures/items.ts'
import type { LocalCaptures } from '../disk/local-captures.ts'
import { useIdSet } from '../editing/id-set.ts'
import type { CloudCopies } from './cloud-copies.ts'

interface UploadsOptions {
  local: LocalCaptures
  cloud: CloudCopies
  onSaved: (item: LibraryItem) => void
}

const answered = (answer: Promise<UploadResult> | undefined): Promise<UploadResult | undefined> =>
  Promise.resolve(answer).catch(() => ({ ok: false, status: 0 }))

/** Sends items to the player's cloud library. */
export function useUploads({ local, cloud, onSaved }: UploadsOptions) {
  const saving = useIdSet()

  const send = (item: LibraryItem) =>
    answered(isClip(item) ? local.uploadClipToCloud(item.id) : local.uploadScreenshotToCloud(item.id))
  const sendByItself = (item: LibraryItem) => (isClip(item) ? answered(local.importClipToCloud(item.id)) : send(item))

  const uploadBy = (way: typeof send) => (item: LibraryItem) =>
    saving.during(item.id, async () => {
      const userId = cloud.userId.value
      const answer = await way(item)
      if (userId !== cloud.userId.value) return undefined
      if (answer?.ok && answer.cloudClipId) {
        cloud.link(item.id, answer.cloudClipId)
        onSaved(item)
      }
      return answer
    })

  return {
    isSaving: saving.has,
    send,
    /** Answers nothing when the item is on its way already. */
    upload: uploadBy(send),
    /** The same for what the player has not asked for one by one. */
    importItem: uploadBy(sendByItself),
  }
}
export type Uploads = ReturnType<typeof useUploads>
