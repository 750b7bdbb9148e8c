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

/** Saves items to the player's cloud library. */
export function useUploads({ local, cloud, onSaved }: UploadsOptions) {
  const saving = useIdSet()

  const byPlayer = (item: LibraryItem) =>
    isClip(item) ? local.uploadClipToCloud(item.id) : local.uploadScreenshotToCloud(item.id)
  const bySelf = (item: LibraryItem) => (isClip(item) ? local.importClipToCloud(item.id) : byPlayer(item))

  const sendBy = (way: typeof byPlayer) => async (item: LibraryItem) => {
    const userId = cloud.userId.value
    const answer = await answered(way(item))
    if (userId !== cloud.userId.value) return undefined
    if (answer?.ok && answer.cloudClipId) {
      cloud.link(item.id, answer.cloudClipId)
      onSaved(item)
    }
    return answer
  }
  const send = sendBy(byPlayer)
  const sendByItself = sendBy(bySelf)

  return {
    isSaving: saving.has,
    /** If the item is already being uploaded, this waits for the same answer. */
    send,
    /** Returns undefined if the item is already being uploaded. */
    upload: (item: LibraryItem) => saving.during(item.id, () => send(item)),
    /** The same for automatic uploads. */
    importItem: (item: LibraryItem) => saving.during(item.id, () => sendByItself(item)),
  }
}
export type Uploads = ReturnType<typeof useUploads>
