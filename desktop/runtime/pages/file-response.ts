import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { Readable } from 'node:stream'
import { contentTypeOf } from '../../../shared/content-types.ts'

/** First and last byte that a range asks for; undefined when the file has none of them, or several are asked for. */
function parseRange(range: string, size: number): { start: number; end: number } | undefined {
  const [, first = '', last = ''] = /^bytes=(\d*)-(\d*)$/.exec(range.trim()) ?? []
  const start = first === '' ? Math.max(0, size - Number(last)) : Number(first)
  const end = first === '' || last === '' ? size - 1 : Math.min(Number(last), size - 1)
  return start <= end && (first !== '' || Number(last) > 0) ? { start, end } : undefined
}

/** Answers a file, or the part of it that is asked for; undefined when there is no such file. */
export async function fileResponse(
  path: string,
  request: { method: string; headers: Headers },
  headers: Record<string, string> = {},
): Promise<Response | undefined> {
  const file = await stat(path).catch(() => undefined)
  if (!file?.isFile()) return undefined

  const all = {
    'content-type': contentTypeOf(path),
    'accept-ranges': 'bytes',
    ...headers,
  }
  const body = (start: number, end: number) =>
    request.method === 'HEAD' || file.size === 0
      ? null
      : (Readable.toWeb(createReadStream(path, { start, end })) as ReadableStream)

  const asked = request.headers.get('range')
  if (asked === null) {
    return new Response(body(0, file.size - 1), { headers: { ...all, 'content-length': String(file.size) } })
  }
  const range = parseRange(asked, file.size)
  if (!range) {
    const refusal = { 'content-range': `bytes */${file.size}`, 'accept-ranges': 'bytes' }
    return new Response(null, { status: 416, headers: refusal })
  }
  return new Response(body(range.start, range.end), {
    status: 206,
    headers: {
      ...all,
      'content-length': String(range.end - range.start + 1),
      'content-range': `bytes ${range.start}-${range.end}/${file.size}`,
    },
  })
}
