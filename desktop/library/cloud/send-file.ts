import { createReadStream } from 'node:fs'
import http from 'node:http'
import https from 'node:https'
import { Transform } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { text } from 'node:stream/consumers'
import { aborted, failed, reasonOf, type Failure } from './service-api.ts'

export type OnSent = (sent: number, total: number) => void

export interface OutgoingFile {
  path: string
  /** As measured before; the file must still have it. */
  size: number
  contentType: string
}

const REPORT_EVERY_MS = 100
const SILENCE_MS = 120_000
const CHANGED = 'File changed during upload'

/** Lets the file through, says how far it is, and fails when the file is no longer as long as it was. */
function counted(size: number, onSent: OnSent | undefined) {
  const step = Math.max(1, size / 100)
  let sent = 0
  let reported = 0
  let reportedAt = Date.now()
  return new Transform({
    transform(chunk: Buffer, _encoding, done) {
      sent += chunk.length
      if (sent > size) return done(new Error(CHANGED))
      if (sent - reported >= step || Date.now() - reportedAt >= REPORT_EVERY_MS) {
        reported = sent
        reportedAt = Date.now()
        onSent?.(sent, size)
      }
      done(null, chunk)
    },
    flush: (done) => done(sent === size ? null : new Error(CHANGED)),
  })
}

/** Streams a file from disk to an address that was given out for it. */
export async function sendFile(
  url: string,
  { path, size, contentType }: OutgoingFile,
  { signal, onSent }: { signal?: AbortSignal | undefined; onSent?: OnSent | undefined } = {},
): Promise<{ ok: true; status: number } | Failure> {
  if (signal?.aborted) return aborted()
  const headers = { 'Content-Type': contentType, 'Content-Length': size, 'x-amz-acl': 'public-read' }
  return new Promise((resolve) => {
    const fail = (error: unknown) => resolve(signal?.aborted ? aborted() : failed(reasonOf(error, 'network error')))
    async function readAnswer(response: http.IncomingMessage) {
      const status = response.statusCode ?? 0
      // An address that refuses may hang up before it has said why.
      const reason = await text(response).catch(() => '')
      if (status < 200 || status >= 300) return resolve(failed(reason.slice(0, 200), status))
      onSent?.(size, size)
      resolve({ ok: true, status })
    }
    try {
      const { request: open } = url.startsWith('https:') ? https : http
      const request = open(url, { method: 'PUT', headers, ...(signal && { signal }) })
      let isAnswered = false
      request.once('response', (response) => {
        isAnswered = true
        void readAnswer(response)
      })
      request.on('error', (error) => isAnswered || fail(error))
      request.setTimeout(SILENCE_MS, () => request.destroy(new Error('timed out')))
      pipeline(createReadStream(path), counted(size, onSent), request).catch((error) => isAnswered || fail(error))
    } catch (error) {
      fail(error) // no address at all
    }
  })
}
