/** Records name local media files by a scheme of their own; pages load them from their own origin. */
export const MEDIA_URL_START = 'kestova-media://media/'

/** The host serves media files below this path. */
export const MEDIA_PATH_START = '/media/'

/** What a page puts into `src`: the same file on the page's own origin. Other addresses stay as they are. */
export const mediaAddress = (url: string): string =>
  url.startsWith(MEDIA_URL_START) ? MEDIA_PATH_START + url.slice(MEDIA_URL_START.length) : url
