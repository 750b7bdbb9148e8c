import { ALREADY_SENDING, type LibraryClip, type UploadResult } from '../../../shared/records/library.ts'
import { getBridge } from '../../core/build.ts'
import { watchPlayer } from '../../core/service/http.ts'
import { isClip, type LibraryItem } from '../captures/items.ts'

const unreachable = (): UploadResult => ({ ok: false, status: 0 })

async function settleClip({ id }: LibraryClip): Promise<UploadResult> {
  const media = getBridge()?.media
  if (!media) return unreachable()
  const isSamePlayer = watchPlayer()
  const answer = await media.settleCloudCopy(id)
  if (answer.message !== ALREADY_SENDING || !isSamePlayer()) return answer
  await media.uploadClipToCloud(id) // joins the upload that runs
  return isSamePlayer() ? media.settleCloudCopy(id) : unreachable()
}

/**
 * Brings the cloud's copy of an item up to date, and returns its id, which may be a new one. Must be called before
 * every link, post or message: an older copy may still contain what the player has cut out since.
 */
export async function settleCloudCopy(item: LibraryItem): Promise<UploadResult> {
  const media = getBridge()?.media
  if (!item.filePath) return item.cloudClipId ? settleCloudClip(item.cloudClipId) : unreachable()
  if (!media) return unreachable()
  // What the service has already isn't sent again: it knows a picture by its bytes.
  return (isClip(item) ? settleClip(item) : media.uploadScreenshotToCloud(item.id)).catch(unreachable)
}

/** The same where only the cloud's record is at hand: its file may lie on this machine, edited. */
export async function settleCloudClip(cloudClipId: string): Promise<UploadResult> {
  const media = getBridge()?.media
  return media ? media.settleCloudClip(cloudClipId).catch(unreachable) : { ok: true, status: 200, cloudClipId }
}
