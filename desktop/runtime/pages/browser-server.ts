/*
 * Answers HTTP requests on the loopback address with the client's pages, turning each into a page
 * request and sending the resulting web response back.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { type ClientSource, createClientAnswer } from './client-files.ts'
import { sendResponse, toPageRequest } from './web-response.ts'

export interface BrowserServer {
  readonly address: string
  close(): void
}

/** Serves the client to any browser of this machine, without the bridge: what a machine without a display can show. */
export async function serveToBrowsers(client: ClientSource, port = 0): Promise<BrowserServer> {
  const answerClient = createClientAnswer(client)
  const server = createServer((request, answer) => {
    // A target without a leading slash, such as the "*" of an OPTIONS request, is treated as "/".
    const url = new URL(`http://localhost${request.url?.startsWith('/') ? request.url : '/'}`)
    const page = toPageRequest(request, url, answer)
    if (!page) {
      answer.writeHead(400).end()
      return
    }
    answerClient(page)
      .then((response) => sendResponse(response, answer))
      .catch((error: unknown) => {
        if (!page.signal.aborted) console.warn(`[runtime] ${url.pathname} failed`, error)
        answer.destroy()
      })
  })
  server.listen(port, '127.0.0.1')
  // Port 0 lets the system choose a free one, which is known only from here on. A port already in
  // use makes this reject.
  await once(server, 'listening')
  return {
    address: `http://localhost:${(server.address() as AddressInfo).port}`,
    close() {
      // This only stops new connections; the next call ends those still open.
      server.close()
      server.closeAllConnections()
    },
  }
}
