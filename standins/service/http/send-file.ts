/*
 * Checks that the path is a regular file, works out which bytes are wanted, then writes the
 * headers and streams the body. A directory or a failing `stat` becomes a `notFound` refusal
 * before any header is written.
 */
import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { pipeline } from 'node:stream/promises'
import { readByteRange } from '../../../shared/byte-range.ts'
import { contentTypeOf } from '../../../shared/content-types.ts'
import { notFound } from './refusal.ts'
import { HANDLED, type Handled } from './router.ts'

/** Sends a file, or the part of it that the request asks for. */
export async function sendFile(
  { request, response }: { request: IncomingMessage; response: ServerResponse },
  path: string,
  headers: Readonly<Record<string, string>> = {},
): Promise<Handled> {
  const file = await stat(path).catch(() => undefined)
  if (!file?.isFile()) throw notFound('file')
  const range = readByteRange(request.headers.range, file.size)
  const common = {
    'Content-Type': contentTypeOf(path),
    'X-Content-Type-Options': 'nosniff',
    'Accept-Ranges': 'bytes',
    ...headers,
  }
  // There is nothing to send for such a range, so the answer only tells the file's size.
  if (range === 'beyond') {
    response.writeHead(416, { ...common, 'Content-Range': `bytes */${file.size}` }).end()
    return HANDLED
  }
  // Both ends are inclusive: bytes 100 to 199 have a length of 199 - 100 + 1 = 100. An empty file
  // gets an `end` of -1 and so a length of 0.
  const { start, end } = range ?? { start: 0, end: file.size - 1 }
  response.writeHead(range ? 206 : 200, {
    ...common,
    'Content-Length': end - start + 1,
    ...(range && { 'Content-Range': `bytes ${start}-${end}/${file.size}` }),
  })
  // An empty file must not reach the stream, which can't take -1 as its `end`.
  if (request.method === 'HEAD' || file.size === 0) response.end()
  // A viewer that seeks away closes the connection; that is no failure.
  else await pipeline(createReadStream(path, { start, end }), response).catch(() => response.destroy())
  return HANDLED
}
