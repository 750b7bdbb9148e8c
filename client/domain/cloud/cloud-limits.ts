import { httpStatusOf, HttpError, isRateLimited, isSilenced } from '../../core/service/http.ts'
import type { StorageUse } from '../captures/formats.ts'

const MIB = 1024 * 1024

export const MAX_POST_BYTES = 500 * MIB
export const MAX_CLIP_SEC = 300
/** A post takes a larger file only by an upload of its own. */
export const MAX_DIRECT_POST_BYTES = 99 * MIB
/** The host's message for a screenshot that changed while it was being sent. It is sent again later. */
export const CHANGED_WHILE_SENDING = 'changed-while-sending'

const DEVICE_POST_MS = 60_000
const DEVICE_POST_BYTES_PER_MS = 125

/** How long a post with a file of that size may take to send. */
export const devicePostTimeoutMs = (bytes: number) => DEVICE_POST_MS + Math.ceil(bytes / DEVICE_POST_BYTES_PER_MS)

export const isStorageFull = ({ usedBytes, limitBytes }: StorageUse) => limitBytes > 0 && usedBytes >= limitBytes

export type CloudPostFailure = 'out-of-storage' | 'already-posted' | 'gone' | 'not-yours' | 'too-many' | 'error'

const cloudPostFailures: Readonly<Record<number, CloudPostFailure>> = {
  507: 'out-of-storage',
  409: 'already-posted',
  404: 'gone',
  403: 'not-yours',
}

export function cloudLibraryErrorStatus(error: unknown): CloudPostFailure {
  if (isRateLimited(error)) return 'too-many'
  return (!isSilenced(error) && cloudPostFailures[httpStatusOf(error) ?? 0]) || 'error'
}

export type DevicePostFailure = 'too-large' | 'unsupported' | 'limit-reached' | 'storage-full' | 'error'

const devicePostFailures: Readonly<Record<number, DevicePostFailure>> = {
  413: 'too-large',
  415: 'unsupported',
  429: 'limit-reached',
  507: 'storage-full',
}

export function devicePostErrorStatus(error: unknown): DevicePostFailure {
  const status = httpStatusOf(error) ?? 0
  const words = error instanceof HttpError ? error.data : undefined
  if (status === 400 && typeof words === 'string' && words.includes('too large')) return 'too-large'
  return devicePostFailures[status] ?? 'error'
}
