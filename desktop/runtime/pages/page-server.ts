import { randomBytes, timingSafeEqual } from 'node:crypto'
import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Duplex } from 'node:stream'
import type { PageRequest, PageServer, RecordingDevice } from '../runtime.ts'
import { type ClientSource, createClientAnswer } from './client-files.ts'
import { createAllowedOrigins, forward, tunnel } from './outside.ts'
import { sendResponse, toPageRequest } from './web-response.ts'

export const PAGE_ORIGIN = 'http://kestova.localhost'
/** Each hidden page that records has an origin of its own, where it gets no more than it needs. */
export const CAPTURE_ORIGINS = {
  camera: 'http://camera.kestova.localhost',
  microphone: 'http://microphone.kestova.localhost',
} as const

/** The program's own origins, and what their pages may record. */
export const OWN_ORIGINS: ReadonlyMap<string, readonly RecordingDevice[]> = new Map<string, readonly RecordingDevice[]>(
  [
    [PAGE_ORIGIN, ['camera']], // players see their camera where they choose it
    [CAPTURE_ORIGINS.camera, ['camera', 'microphone']],
    [CAPTURE_ORIGINS.microphone, ['microphone']],
  ],
)

const devicesOfHost = new Map(Array.from(OWN_ORIGINS, ([origin, devices]) => [new URL(origin).host, devices]))

export interface HostPageServer extends PageServer {
  /** The port of the proxy, through which all of the browser's requests go. */
  readonly port: number
  /** Proves to the server that a request comes from the host's own browser. */
  readonly cookie: { name: string; value: string }
  close(): void
}

export interface PageServerOptions {
  client: ClientSource
  /** What the pages may reach outside: the service, the identity provider, their pictures and films. */
  allowedOrigins: readonly string[]
}

const parseUrl = (text: string) => (URL.canParse(text) ? new URL(text) : undefined)

type Handler = (request: PageRequest) => Promise<Response> | Response

function securityHeaders(host: string, client: ClientSource): Record<string, string> {
  const scripts = 'devServer' in client ? "'self' 'unsafe-inline' 'unsafe-eval'" : "'self' 'wasm-unsafe-eval'"
  const allowed = (device: RecordingDevice) => (devicesOfHost.get(host)?.includes(device) ? 'self' : '')
  return {
    'content-security-policy': [
      // Without `allow-popups` no page can open a window; the host hands the address to the system's browser.
      'sandbox allow-scripts allow-same-origin allow-forms allow-modals allow-downloads allow-pointer-lock ' +
        'allow-top-navigation-by-user-activation',
      `script-src ${scripts} blob:`,
      "object-src 'none'",
      "base-uri 'self'",
      "frame-ancestors 'self'",
    ].join('; '),
    'permissions-policy':
      `camera=(${allowed('camera')}), microphone=(${allowed('microphone')}), ` +
      'geolocation=(), usb=(), serial=(), hid=(), midi=(), display-capture=()',
    'x-content-type-options': 'nosniff',
    'referrer-policy': 'strict-origin-when-cross-origin',
  }
}

/**
 * The browser's only proxy. It answers the application's own origins itself, passes on what the host allows, and
 * refuses everything else.
 */
export async function createPageServer({ client, allowedOrigins }: PageServerOptions): Promise<HostPageServer> {
  const secret = randomBytes(32).toString('base64url')
  const expectedCookie = Buffer.from(`kestova-host=${secret}`)
  const isAllowed = createAllowedOrigins(allowedOrigins)
  const answerClient = createClientAnswer(client)
  const parts: { prefix: string; handler: Handler }[] = []

  const isFromOurBrowser = (request: IncomingMessage) =>
    (request.headers.cookie ?? '').split('; ').some((cookie) => {
      const given = Buffer.from(cookie)
      return given.length === expectedCookie.length && timingSafeEqual(given, expectedCookie)
    })

  async function answerPage(request: IncomingMessage, answer: ServerResponse, url: URL) {
    if (!isFromOurBrowser(request)) return void answer.writeHead(403).end()
    for (const [name, value] of Object.entries(securityHeaders(url.host, client))) answer.setHeader(name, value)
    const page = toPageRequest(request, url, answer)
    if (!page) return void answer.writeHead(400).end()

    const part = parts.find(({ prefix }) =>
      prefix.endsWith('/') ? page.path.startsWith(prefix) : page.path === prefix,
    )
    try {
      const response = part
        ? await part.handler({ ...page, path: page.path.slice(part.prefix.length) })
        : await answerClient(page)
      await sendResponse(response, answer)
    } catch (error) {
      if (page.signal.aborted) return
      console.warn(`[runtime] ${url.pathname} failed`, error)
      if (answer.headersSent) answer.destroy()
      else answer.writeHead(500).end()
    }
  }

  function answerRequest(request: IncomingMessage, answer: ServerResponse) {
    // Browsers send a proxy the full address. A bare path comes from somebody else who has found this port.
    const address = request.url ?? '/'
    const url = parseUrl(address.startsWith('/') ? `http://${request.headers.host}${address}` : address)
    if (!url) answer.writeHead(400).end()
    else if (devicesOfHost.has(url.host)) void answerPage(request, answer, url)
    else if (address.startsWith('http://') && isAllowed(url.hostname, url.port, false)) forward(request, answer, url)
    else answer.writeHead(403).end()
  }

  function answerTunnel(request: IncomingMessage, browser: Duplex, head: Buffer) {
    browser.on('error', () => browser.destroy()) // the browser may die at any moment
    const target = parseUrl(`tunnel://${request.url}`)
    const port = target?.port ?? ''
    if (target && 'devServer' in client && devicesOfHost.has(target.hostname)) {
      // The development server tells its pages about changes through a socket.
      const server = new URL(client.devServer)
      tunnel(browser, server.hostname, Number(server.port || 80), head)
    } else if (target && (isAllowed(target.hostname, port, true) || isAllowed(target.hostname, port, false))) {
      tunnel(browser, target.hostname, Number(port || 443), head)
    } else {
      browser.end('HTTP/1.1 403 Forbidden\r\n\r\n')
    }
  }

  const server = createServer({ requestTimeout: 0 }, answerRequest)
  server.on('connect', answerTunnel)
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')

  return {
    origin: PAGE_ORIGIN,
    port: (server.address() as AddressInfo).port,
    cookie: { name: 'kestova-host', value: secret },
    serve(prefix, handler) {
      if (!prefix.startsWith('/')) throw new Error(`${prefix} is no path`)
      if (parts.some((part) => part.prefix === prefix)) throw new Error(`${prefix} is served already`)
      parts.push({ prefix, handler })
      parts.sort((a, b) => b.prefix.length - a.prefix.length)
    },
    close() {
      server.close()
      server.closeAllConnections()
    },
  }
}
