import type { IncomingMessage, ServerResponse } from 'node:http'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import type { PageRequest } from '../runtime.ts'

/** Makes the request that a page handler gets. Its path is decoded; undefined when it cannot be. */
export function toPageRequest(request: IncomingMessage, url: URL, answer: ServerResponse): PageRequest | undefined {
  const ended = new AbortController()
  answer.once('close', () => ended.abort())
  const headers = new Headers()
  for (const [name, value] of Object.entries(request.headers)) {
    if (value !== undefined && !name.startsWith(':')) headers.set(name, String(value))
  }
  try {
    const path = decodeURIComponent(url.pathname)
    return { method: request.method ?? 'GET', path, url, headers, signal: ended.signal }
  } catch {
    return undefined
  }
}

/** Sends a handler's response piece by piece, as fast as the page takes it. */
export async function sendResponse(response: Response, answer: ServerResponse) {
  answer.writeHead(response.status, Object.fromEntries(response.headers))
  if (!response.body) {
    answer.end()
    return
  }
  answer.flushHeaders()
  // A page that leaves in the middle (a seek in a film) is no fault.
  await pipeline(Readable.fromWeb(response.body as never), answer).catch(() => {})
}
