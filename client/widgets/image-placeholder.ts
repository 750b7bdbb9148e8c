import { thumbHashToDataURL } from 'thumbhash'

const FEWEST_BYTES = 5
const MOST_BYTES = 64
const MOST_REMEMBERED = 200

const remembered = new Map<string, string | undefined>()

function decode(hash: string) {
  try {
    const bytes = Uint8Array.from(atob(hash), (letter) => letter.charCodeAt(0))
    return bytes.length < FEWEST_BYTES || bytes.length > MOST_BYTES ? undefined : thumbHashToDataURL(bytes)
  } catch {
    return undefined // only the preview is missing then
  }
}

/** The blurred preview that a picture's ThumbHash contains, as a data URL. */
export function placeholderOf(hash: string) {
  if (remembered.has(hash)) return remembered.get(hash)
  const picture = decode(hash)
  const [oldest] = remembered.keys()
  if (remembered.size >= MOST_REMEMBERED && oldest !== undefined) remembered.delete(oldest)
  remembered.set(hash, picture)
  return picture
}
