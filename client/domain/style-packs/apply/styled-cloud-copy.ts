/*
 * Uploads one clip through the bridge and tells the caller of each state by `onChange`, ending
 * with one of off, saved, full or failed. A try that fails is repeated after each delay in turn,
 * so up to four in all, until an answer is final or the player has changed.
 */
import { promiseTimeout } from '@vueuse/core'
import { FILE_NOT_FOUND } from '../../../../shared/records/library.ts'
import { getBridge } from '../../../core/build.ts'
import { watchPlayer } from '../../../core/service/http.ts'

export type StyledCloudCopy = 'pending' | 'off' | 'uploading' | 'saved' | 'full' | 'failed'

const CLOUD_STORAGE_FULL = 507
/** Trying again brings no other answer. */
const FINAL_STATUSES = new Set([CLOUD_STORAGE_FULL, 413, 401, 403])
const RETRY_DELAYS_MS = [5000, 30_000, 120_000]

/** Sends a styled clip to the player's cloud, when they want that. */
export async function saveStyledClip(
  clipId: string | undefined,
  onChange: (state: StyledCloudCopy) => void,
): Promise<void> {
  const { settings, media } = getBridge() ?? {}
  // A setting that cannot be read counts as switched on.
  if (!settings || !media || !(await settings.getSaveStyledToCloud().catch(() => true))) return onChange('off')
  if (clipId === undefined) return onChange('failed')
  onChange('uploading')
  const isSamePlayer = watchPlayer()
  // A call that rejects becomes status 0, which is not final, so it is tried again.
  const upload = () =>
    media
      .uploadClipToCloud(clipId)
      .catch(() => ({ ok: false as const, status: 0, message: 'the program did not answer' }))
  let result = await upload()
  for (const delayMs of RETRY_DELAYS_MS) {
    if (result.ok || FINAL_STATUSES.has(result.status) || result.message === FILE_NOT_FOUND) break
    await promiseTimeout(delayMs)
    if (!isSamePlayer()) return onChange('off') // else the clip would go to somebody else's cloud
    result = await upload()
  }
  if (result.ok) return onChange('saved')
  return onChange(result.status === CLOUD_STORAGE_FULL ? 'full' : 'failed')
}
