import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { extname } from 'node:path'
import { Readable } from 'node:stream'
import { pathFromMediaUrl } from '../files/media-url.ts'
import type { PathAccess } from './path-access.ts'

const CONTENT_TYPES = new Map([
  ['.mp4', 'video/mp4'],
  ['.webm', 'video/webm'],
  ['.mkv', 'video/x-matroska'],
  ['.mov', 'video/quicktime'],
  ['.png', 'image/png'],
  ['.jpg', 'image/jpeg'],
  ['.jpeg', 'image/jpeg'],
  ['.webp', 'image/webp'],
  ['.gif', 'image/gif'],
  ['.ttf', 'font/ttf'],
  ['.otf', 'font/otf'],
])

export const mediaContentType = (path: string) =>
  CONTENT_TYPES.get(extname(path).toLowerCase()) ?? 'application/octet-stream'

/** Both ends are included. */
export interface ByteRange {
  start: number
  end: number
}

/** Reads a header that asks for one range; nothing for any other, and for a range outside the file. */
export function parseRangeHeader(header: string | null | undefined, size: number): ByteRange | undefined {
  const [, first = '', last = ''] = /^bytes=(\d*)-(\d*)$/.exec(header?.trim() ?? '') ?? []
  if (first === '' && last === '') return undefined
  if (first === '' && Number(last) === 0) return undefined
  const start = first === '' ? Math.max(size - Number(last), 0) : Number(first)
  const end = Math.min(first === '' || last === '' ? size - 1 : Number(last), size - 1)
  return start > end || start >= size ? undefined : { start, end }
}

interface MediaRequest {
  readonly method: string
  readonly headers: Headers
  /** Ends when the page gives up waiting. */
  readonly signal?: AbortSignal
}

const notFound = () => new Response('Not found', { status: 404 })

/** Answers with a file, or the part of it that is asked for, straight from the disk. */
export async function serveMediaRequest({ method, headers, signal }: MediaRequest, path: string): Promise<Response> {
  const stats = await stat(path).catch(() => undefined)
  if (!stats?.isFile()) return notFound()
  const { size } = stats
  const asked = headers.get('range')
  const range = parseRangeHeader(asked, size)
  if (asked !== null && !range)
    return new Response(null, {
      status: 416,
      headers: { 'content-range': `bytes */${size}`, 'accept-ranges': 'bytes' },
    })

  const { start, end } = range ?? { start: 0, end: size - 1 }
  const body =
    method === 'HEAD' || size === 0
      ? null
      : (Readable.toWeb(
          createReadStream(path, { start, end, ...(signal && { signal }) }),
        ) as ReadableStream<Uint8Array>)
  return new Response(body, {
    status: range ? 206 : 200,
    headers: {
      'content-type': mediaContentType(path),
      'accept-ranges': 'bytes',
      'content-length': String(end - start + 1),
      'cache-control': 'no-cache', // an edited clip must be fetched again
      ...(range && { 'content-range': `bytes ${start}-${end}/${size}` }),
    },
  })
}

/** Answers the page server's requests below "/media/". */
export const createMediaFiles =
  ({ isPlayable }: Pick<PathAccess, 'isPlayable'>) =>
  async (request: MediaRequest & { readonly url: URL }): Promise<Response> => {
    const path = pathFromMediaUrl(request.url.pathname)
    return path && (await isPlayable(path)) ? serveMediaRequest(request, path) : notFound()
  }
