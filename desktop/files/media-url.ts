import { MEDIA_PATH_START, MEDIA_URL_START } from '../../shared/media-url.ts'

/** The address of a local file in records. A new version makes a new address, so that a changed file is loaded again. */
export function mediaUrl(path: string, version?: string): string {
  const address = MEDIA_URL_START + Buffer.from(path, 'utf8').toString('base64url')
  return version ? `${address}?v=${encodeURIComponent(version)}` : address
}

export const fileVersion = ({ size, mtimeMs }: { size: number; mtimeMs: number }) => `${size}-${Math.floor(mtimeMs)}`

/** The file behind a record's address, or behind the same address on the page's own origin. */
export function pathFromMediaUrl(url: string): string | undefined {
  const start = [MEDIA_URL_START, MEDIA_PATH_START].find((each) => url.startsWith(each))
  const encoded = start && url.slice(start.length).split(/[?#]/, 1)[0]?.replace(/\/$/, '')
  if (!encoded || !/^[\w-]+$/.test(encoded)) return undefined
  const path = Buffer.from(encoded, 'base64url').toString('utf8')
  return path && !path.includes('\0') ? path : undefined
}
