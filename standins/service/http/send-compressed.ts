/*
 * Answers a request for a file with a Brotli version if the file is large enough, of a type that
 * shrinks well and wanted in that form; `sendFile` handles the other cases. One map per
 * `createCompressedFiles` call holds the latest body for a path beside the file's modification
 * time, so a changed file is compressed again. The map keeps the promise rather than the finished
 * bytes, so requests that come during the compression wait for the same work.
 */
import { readFile, stat } from 'node:fs/promises'
import { promisify } from 'node:util'
import { brotliCompress, constants } from 'node:zlib'
import { contentTypeOf } from '../../../shared/content-types.ts'
import type { Call, Handled } from './router.ts'
import { HANDLED } from './router.ts'
import { sendFile } from './send-file.ts'

const compress = promisify(brotliCompress)
/** Level 9 of 11: nearly as small as the highest, in a tenth of the time. */
const EFFORT = { params: { [constants.BROTLI_PARAM_QUALITY]: 9 } }

const WORTH_IT = /^(text\/|application\/(json|manifest\+json|wasm)|image\/svg)/
const LEAST_BYTES = 1024

/** Sends files that hardly ever change. Each is compressed once, and the result is kept. */
export function createCompressedFiles() {
  const kept = new Map<string, { changedAt: number; body: Promise<Buffer> }>()

  return async function send(
    call: Pick<Call, 'request' | 'response'>,
    path: string,
    headers: Readonly<Record<string, string>>,
  ): Promise<Handled> {
    const { request, response } = call
    const type = contentTypeOf(path)
    const file = await stat(path).catch(() => undefined)
    const isWorthIt = file && file.size >= LEAST_BYTES && WORTH_IT.test(type)
    if (!isWorthIt) return sendFile(call, path, headers)
    // Stands before the check of the request, as the plain answer needs it too: without it, a
    // shared cache could give Brotli bytes to a client that can't read them.
    response.appendHeader('Vary', 'Accept-Encoding')
    // A range counts bytes of the plain file, so such a request gets the uncompressed one.
    const takesIt = /\bbr\b/.test(String(request.headers['accept-encoding'])) && !request.headers.range
    if (!takesIt) return sendFile(call, path, headers)

    const known = kept.get(path)
    const entry =
      known?.changedAt === file.mtimeMs
        ? known
        : { changedAt: file.mtimeMs, body: readFile(path).then((content) => compress(content, EFFORT)) }
    kept.set(path, entry)
    const body = await entry.body
    response.writeHead(200, {
      'Content-Type': type,
      'X-Content-Type-Options': 'nosniff',
      'Content-Encoding': 'br',
      'Content-Length': body.length,
      ...headers,
    })
    response.end(request.method === 'HEAD' ? undefined : body)
    return HANDLED
  }
}
