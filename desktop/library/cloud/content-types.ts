/*
 * Finds a file's media type by its extension, whatever its case: the lookup for clips falls back
 * to a generic binary type, while the one for picked files also knows pictures and gives undefined
 * for the rest.
 */
import { extname } from 'node:path'

const CLIPS: Readonly<Record<string, string>> = {
  '.mp4': 'video/mp4',
  '.webm': 'video/webm',
  '.mov': 'video/quicktime',
  '.ogg': 'video/ogg',
}

const PICTURES: Readonly<Record<string, string>> = {
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.png': 'image/png',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.heic': 'image/heic',
  '.heif': 'image/heif',
}

export const clipContentType = (path: string) => CLIPS[extname(path).toLowerCase()] ?? 'application/octet-stream'

/** Nothing for a file that the cloud library does not take. */
export const pickedContentType = (path: string) => ({ ...CLIPS, ...PICTURES })[extname(path).toLowerCase()]
