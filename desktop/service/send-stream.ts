import http from 'node:http'
import https from 'node:https'
import { text } from 'node:stream/consumers'
import { pipeline } from 'node:stream/promises'

export interface StreamedRequest {
  method: string
  /** With the content's length. */
  headers: Readonly<Record<string, string | number>>
  /** Read as fast as it is sent; a failure in it ends the request. */
  content: AsyncIterable<Uint8Array>
}

/** Generous, because a slow connection may stall for a while, and giving up loses all that was sent. */
const STALLED_MS = 120_000
/** Once everything is sent. */
const ANSWER_MS = 60_000

/** Sends content of any size without holding it in memory, which the platform's `fetch` would. */
export function sendStream(
  url: string,
  { method, headers, content }: StreamedRequest,
  signal?: AbortSignal,
): Promise<{ status: number; text: string }> {
  return new Promise((resolve, reject) => {
    const { request: open } = url.startsWith('https:') ? https : http
    const request = open(url, { method, headers, ...(signal && { signal }) })
    let isAnswered = false
    request.once('response', (response) => {
      isAnswered = true
      const status = response.statusCode ?? 0
      text(response).then(
        (body) => resolve({ status, text: body }),
        // A server that refuses may close the connection before it has given a reason.
        () => resolve({ status, text: '' }),
      )
    })
    const fail = (error: unknown) => isAnswered || reject(error)
    request.on('error', fail)
    request.setTimeout(STALLED_MS, () => request.destroy(new DOMException('timed out', 'TimeoutError')))
    pipeline(content, request).then(() => request.setTimeout(ANSWER_MS), fail)
  })
}
