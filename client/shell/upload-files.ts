import { isPhone } from '../core/build.ts'
import { api, authJsonConfig, path } from '../core/http.ts'

/** What the cloud library takes, by extension. */
const MEDIA_TYPES: Readonly<Record<string, string>> = {
  '.mp4': 'video/mp4',
  '.mov': 'video/quicktime',
  '.webm': 'video/webm',
  '.ogg': 'video/ogg',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.png': 'image/png',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.heic': 'image/heic',
  '.heif': 'image/heif',
}
const MAX_HASHED_BYTES = 64 * 1024 * 1024

export const UPLOAD_ACCEPT = [...Object.keys(MEDIA_TYPES), ...new Set(Object.values(MEDIA_TYPES))].join()

/** A rate-limited upload is finished after a pause, so many times at most. */
export const UPLOAD_COMMIT_RETRIES = 2
export const UPLOAD_COMMIT_PAUSE_MS = 1100

export const uploadOrigin = () => (isPhone() ? 'MOBILE_UPLOAD' : 'WEB_UPLOAD')

const extensionOf = (name: string) => (name.includes('.') ? name.slice(name.lastIndexOf('.')).toLowerCase() : '')

/** Nothing for a file that the library cannot take. */
export function uploadMediaType({ name, type }: Pick<File, 'name' | 'type'>): string | undefined {
  const own = type.toLowerCase()
  return Object.values(MEDIA_TYPES).includes(own) ? own : MEDIA_TYPES[extensionOf(name)]
}

/** The name with an extension that fits the type. */
export function uploadFileName(name: string, mediaType: string): string {
  if (MEDIA_TYPES[extensionOf(name)] === mediaType) return name
  const extension = Object.keys(MEDIA_TYPES).find((each) => MEDIA_TYPES[each] === mediaType) ?? ''
  return name + extension
}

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
  await api.delete(path`/api/posts/clip/staged/${uploadId}`, authJsonConfig()).catch(() => {})
}
