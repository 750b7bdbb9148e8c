import type { LibraryClip, ScreenshotRecord, UploadResult } from '../../../shared/records/library.ts'
import { getBridge } from '../../core/build.ts'
import { isClip, type LibraryItem } from '../captures/items.ts'

/** The host's word for a clip that is on its way already. */
const ALREADY_SENDING = 'staging already in progress'

const unreachable = (): UploadResult => ({ ok: false, status: 0 })
const asItIs = (cloudClipId: string): UploadResult => ({ ok: true, status: 200, cloudClipId })

async function settleClip({ id }: LibraryClip): Promise<UploadResult> {
  const media = getBridge()?.media
  if (!media) return unreachable()
  const answer = await media.settleCloudCopy(id)
  if (answer.message !== ALREADY_SENDING) return answer
  await media.uploadClipToCloud(id) // joins the upload that runs
  return media.settleCloudCopy(id)
}

/** What the service has already isn't sent again: it knows a picture by its bytes. */
const settleScreenshot = async ({ id }: ScreenshotRecord) =>
  (await getBridge()?.media.uploadScreenshotToCloud(id)) ?? unreachable()

/**
 * Makes the cloud's copy of an item show what the item shows now, and answers the id that counts from here on. Goes
 * before every link, post and sending: a copy that is long known may still hold what was cut out since.
 */
export async function settleCloudCopy(item: LibraryItem): Promise<UploadResult> {
  if (!item.filePath) return item.cloudClipId ? settleCloudClip(item.cloudClipId) : unreachable()
  return (isClip(item) ? settleClip(item) : settleScreenshot(item)).catch(unreachable)
}

/** The same for a clip of which only the cloud's record is at hand: its file may lie on this machine, edited. */
export async function settleCloudClip(cloudClipId: string): Promise<UploadResult> {
  const media = getBridge()?.media
  if (!media) return asItIs(cloudClipId)
  try {
    const clip = (await media.getClips()).find((each) => each.cloudClipId === cloudClipId)
    return clip ? await settleClip(clip) : asItIs(cloudClipId)
  } catch {
    return unreachable()
  }
}
