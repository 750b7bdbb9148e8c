import { contentTypeOf, UPLOAD_ENDINGS, uploadEndingOf, uploadTypeOf } from '../../../../shared/content-types.ts'
import { isPhone } from '../../../core/build.ts'
import { ask } from '../../../core/service/ask.ts'

const MAX_HASHED_BYTES = 64 * 1024 * 1024

export const UPLOAD_ACCEPT = [...UPLOAD_ENDINGS, ...new Set(UPLOAD_ENDINGS.map(contentTypeOf))].join()

/** A rate-limited upload is finished after a pause, so many times at most. */
export const UPLOAD_COMMIT_RETRIES = 2
export const UPLOAD_COMMIT_PAUSE_MS = 1100

export const uploadOrigin = () => (isPhone() ? 'MOBILE_UPLOAD' : 'WEB_UPLOAD')

/** Nothing for a file that the library cannot take. */
export function uploadMediaType({ name, type }: Pick<File, 'name' | 'type'>): string | undefined {
  const own = type.toLowerCase()
  return uploadEndingOf(own) ? own : uploadTypeOf(name)
}

/** The name with an extension that fits the type. */
export const uploadFileName = (name: string, mediaType: string): string =>
  uploadTypeOf(name) === mediaType ? name : name + (uploadEndingOf(mediaType) ?? '')

/** Lets the service tell a file that it already has. Large ones go without. */
export async function contentHash(file: Blob): Promise<string | undefined> {
  if (file.size > MAX_HASHED_BYTES || !globalThis.crypto?.subtle) return undefined
  try {
    const digest = await crypto.subtle.digest('SHA-256', await file.arrayBuffer())
    return Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, '0')).join('')
  } catch {
    return undefined
  }
}

export async function dropStagedUpload(uploadId: string) {
  // The service throws unfinished uploads away by itself, too.
  await ask('DELETE /api/posts/clip/staged/:uploadId', { uploadId }).catch(() => {})
}
