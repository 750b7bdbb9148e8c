import { request as httpRequest, type IncomingMessage, type ServerResponse } from 'node:http'
import { connect } from 'node:net'
import type { Duplex } from 'node:stream'

/**
 * Which addresses outside the pages may reach: origins such as "https://api.example.com", or with a leading "*." for
 * every host below a name.
 */
export function createAllowedOrigins(patterns: readonly string[]) {
  const rules = patterns.map((pattern) => {
    const anyBelow = pattern.includes('://*.')
    const { protocol, hostname, port } = new URL(pattern.replace('://*.', '://'))
    return { secure: protocol === 'https:' || protocol === 'wss:', hostname, port, anyBelow }
  })
  return (hostname: string, port: string, secure: boolean) =>
    rules.some(
      (rule) =>
        rule.secure === secure &&
        (rule.port || (rule.secure ? '443' : '80')) === (port || (secure ? '443' : '80')) &&
        (rule.anyBelow ? hostname.endsWith(`.${rule.hostname}`) : hostname === rule.hostname),
    )
}

const HOP_HEADERS = new Set(['proxy-connection', 'proxy-authorization', 'connection', 'keep-alive', 'trailer'])

const withoutHops = ({ headers }: IncomingMessage) =>
  Object.fromEntries(Object.entries(headers).filter(([name]) => !HOP_HEADERS.has(name)))

/**
 * How long a CORS preflight may take. The browser goes on waiting for one even when the page has given up, and six of
 * them without an answer would block all connections to the service.
 */
const LEAVE_MS = 10_000

/** Undefined for a request that Node can read, but refuses to send on. */
function requestLike(request: IncomingMessage, url: URL) {
  const { method } = request
  try {
    return httpRequest(url, {
      method,
      headers: withoutHops(request),
      ...(method === 'OPTIONS' && { signal: AbortSignal.timeout(LEAVE_MS) }),
    })
  } catch {
    return undefined
  }
}

/** Passes a plain request on. Nothing is held back, so event streams arrive as they are sent. */
export function forward(request: IncomingMessage, answer: ServerResponse, url: URL) {
  const passed = requestLike(request, url)
  if (!passed) return void answer.writeHead(400).end()
  passed.on('response', (response) => {
    response.on('error', () => answer.destroy())
    try {
      answer.writeHead(response.statusCode ?? 502, withoutHops(response))
    } catch {
      response.destroy()
      return void answer.destroy() // Node can read such an answer, but refuses to send it on
    }
    answer.flushHeaders()
    response.pipe(answer)
  })
  passed.on('error', () => {
    if (answer.headersSent) answer.destroy()
    else answer.writeHead(502).end()
  })
  answer.on('close', () => passed.destroy())
  request.pipe(passed)
}

/** Connects the browser with an outside host. What passes is encrypted between the two. */
export function tunnel(browser: Duplex, hostname: string, port: number, head: Buffer) {
  const outside = connect(port, hostname, () => {
    browser.write('HTTP/1.1 200 Connection established\r\n\r\n')
    outside.write(head)
    outside.pipe(browser).pipe(outside)
  })
  outside.on('error', () => browser.end('HTTP/1.1 502 Bad gateway\r\n\r\n'))
  outside.on('close', () => browser.destroy())
  browser.on('close', () => outside.destroy())
}
