/*
 * Runs real page servers on loopback and checks what a browser-like caller gets back. The server
 * started while the module loads is shared by the tests up to the last, so its folder and
 * `index.html` must exist before the first request. The last test starts its own server, because
 * the silent service it allows has a port known only at run time.
 */
import { once } from 'node:events'
import { writeFileSync } from 'node:fs'
import { createServer, type IncomingMessage, request } from 'node:http'
import { type AddressInfo, connect } from 'node:net'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { afterAll, expect, test, vi } from 'vitest'
import { newTempFolder } from '../../files/test/temp-folder.ts'
import { createPageServer } from './page-server.ts'

const folder = newTempFolder('client')
writeFileSync(join(folder, 'index.html'), 'the client')
const server = await createPageServer({ client: { folder }, allowedOrigins: ['http://service.test:1'] })
afterAll(() => server.close())

/** What the host's own browser gets. */
const get = (path: string, accept: string) =>
  new Promise<string>((resolve, reject) => {
    // With a bare path, the server builds the address from `host`, so this value selects its own
    // origin. Without the cookie it would answer 403.
    const headers = {
      host: new URL(server.origin).host,
      accept,
      cookie: `${server.cookie.name}=${server.cookie.value}`,
    }
    request({ port: server.port, path, headers }, (answer) => resolve(text(answer)))
      .on('error', reject)
      .end()
  })

// The dot in `mr.smith` does not make it a missing file, since HTML is asked for. The `%2f`
// survives URL parsing and becomes `/../../etc/passwd` only when `toPageRequest` decodes it.
test.each([
  ['/profile/mr.smith', 'text/html,*/*;q=0.8', 'the client'],
  ['/assets/gone.js', '*/*', 'Not found'],
  ['/..%2f..%2fetc/passwd', 'text/html', 'Not found'],
])('%s, asked for as %s, is %s', async (path, accept, body) => expect(await get(path, accept)).toBe(body))

test.each([
  'GET https://service.test:1/ HTTP/1.1',
  'GET ftp://service.test:1/ HTTP/1.1',
  'CONNECT refused.test:443 HTTP/1.1',
  'GET http://a%name@service.test:1/ HTTP/1.1',
  'GET http://service.test:1/ HTTP/1.1\r\nTrailer: any',
])('%s, broken off at once, leaves the pages standing', async (line) => {
  const broken = connect(server.port, '127.0.0.1')
  await new Promise<void>((sent) => broken.write(`${line}\r\nHost: any\r\n\r\n`, () => sent()))
  // A reset, unlike a normal end, can raise a socket error in the server. It runs in this process,
  // so an unhandled one would fail the run.
  broken.resetAndDestroy()
  expect(await get('/', 'text/html')).toBe('the client')
})

test('a question for leave that the service never answers gives its connection back', async () => {
  const service = createServer(() => {}).listen(0, '127.0.0.1')
  await once(service, 'listening')
  const origin = `http://127.0.0.1:${(service.address() as AddressInfo).port}`
  const proxy = await createPageServer({ client: { folder }, allowedOrigins: [origin] })
  const afterMs = AbortSignal.timeout
  // `afterMs` holds the original, or the mock would call itself. A limit of 5000 ms becomes 50 ms.
  vi.spyOn(AbortSignal, 'timeout').mockImplementation((ms) => afterMs(ms / 100))

  const asked = request({ port: proxy.port, path: `${origin}/api/feed`, method: 'OPTIONS' }).end()
  const [answer] = (await once(asked, 'response')) as [IncomingMessage]
  expect(answer.statusCode).toBe(502)
  proxy.close()
  service.close()
})
