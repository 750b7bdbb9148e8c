/** What files are, by the ending of their name. */
const CONTENT_TYPES: Readonly<Record<string, string>> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.txt': 'text/plain; charset=utf-8',
  '.json': 'application/json',
  '.webmanifest': 'application/manifest+json',
  '.wasm': 'application/wasm',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.png': 'image/png',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.heic': 'image/heic',
  '.heif': 'image/heif',
  '.avif': 'image/avif',
  '.svg': 'image/svg+xml',
  '.ico': 'image/x-icon',
  '.mp4': 'video/mp4',
  '.mov': 'video/quicktime',
  '.webm': 'video/webm',
  '.ogg': 'video/ogg',
  '.mkv': 'video/x-matroska',
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
  '.m4a': 'audio/mp4',
  '.woff2': 'font/woff2',
  '.woff': 'font/woff',
  '.ttf': 'font/ttf',
  '.otf': 'font/otf',
}

const endingOf = (fileName: string) => /\.[^./\\]+$/.exec(fileName)?.[0].toLowerCase() ?? ''

/** Says nothing about the bytes. */
export const PLAIN_BYTES = 'application/octet-stream'

export const contentTypeOf = (fileName: string) => CONTENT_TYPES[endingOf(fileName)] ?? PLAIN_BYTES

/** What ffmpeg calls the kinds of film that players have. Unlike playlists, none of them can name other files. */
export const FILM_FORMATS = ['mov', 'matroska', 'ogg', 'flv', 'mpegts'] as const

/** What the cloud library takes. */
export const UPLOAD_ENDINGS = [
  '.mp4',
  '.mov',
  '.webm',
  '.ogg',
  '.jpg',
  '.jpeg',
  '.png',
  '.gif',
  '.webp',
  '.heic',
  '.heif',
] as const

/** Nothing for a file that the cloud library does not take. */
export const uploadTypeOf = (fileName: string) =>
  UPLOAD_ENDINGS.some((ending) => ending === endingOf(fileName)) ? contentTypeOf(fileName) : undefined

/** What the service is told of a clip from the player's disk; it looks into the kinds that have no type of their own. */
export const clipTypeOf = (fileName: string) => uploadTypeOf(fileName) ?? PLAIN_BYTES

/** The usual ending of a type that the cloud library takes. */
export const uploadEndingOf = (contentType: string) =>
  UPLOAD_ENDINGS.find((ending) => contentTypeOf(ending) === contentType)
