/*
 * Turns a file on disk into a web response: 200 with the whole, 206 with one range, or 416 when
 * the range can't be met.
 */
import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { Readable } from 'node:stream'
import { readByteRange } from '../../../shared/byte-range.ts'
import { contentTypeOf } from '../../../shared/content-types.ts'

/** Answers a file, or the part of it that is asked for; undefined when there is no such file. */
export async function fileResponse(
  path: string,
  request: { method: string; headers: Headers },
  headers: Record<string, string> = {},
): Promise<Response | undefined> {
  // Any failure of stat counts as a missing file, and so does a folder.
  const file = await stat(path).catch(() => undefined)
  if (!file?.isFile()) return undefined

  const all = {
    'content-type': contentTypeOf(path),
    'accept-ranges': 'bytes',
    ...headers,
  }
  // The end is inclusive, so an empty file would ask for 0 to -1; it gets no body instead. HEAD
  // keeps the headers of a GET but opens no stream.
  const body = (start: number, end: number) =>
    request.method === 'HEAD' || file.size === 0
      ? null
      : (Readable.toWeb(createReadStream(path, { start, end })) as ReadableStream)

  const asked = request.headers.get('range')
  if (asked === null) {
    return new Response(body(0, file.size - 1), { headers: { ...all, 'content-length': String(file.size) } })
  }
  const range = readByteRange(asked, file.size)
  if (!range || range === 'beyond') {
    const refusal = { 'content-range': `bytes */${file.size}`, 'accept-ranges': 'bytes' }
    return new Response(null, { status: 416, headers: refusal })
  }
  // For bytes 2 to 4 of 10, the length is 4 - 2 + 1 = 3.
  return new Response(body(range.start, range.end), {
    status: 206,
    headers: {
      ...all,
      'content-length': String(range.end - range.start + 1),
      'content-range': `bytes ${range.start}-${range.end}/${file.size}`,
    },
  })
}
