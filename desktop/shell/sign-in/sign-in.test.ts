/*
 * Runs the token exchange against a real HTTP server on this machine, which grants one code and
 * refuses others, and records each body it receives.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, test } from 'vitest'
import { createTokenExchange } from './sign-in.ts'

test('codes are exchanged with the configured provider alone', async () => {
  const received: string[] = []
  // Port 0 lets the system choose a free port, so the address is known only once the server
  // listens.
  const server = createServer((request, answer) => {
    request.on('data', (part: Buffer) => {
      received.push(part.toString())
      const granted = part.toString().includes('code=good')
      answer.writeHead(granted ? 200 : 400).end(granted ? '{"access_token":"t"}' : '{"error":"invalid_grant"}')
    })
  }).listen(0, '127.0.0.1')
  await new Promise((resolve) => server.once('listening', resolve))
  const endpoint = `http://127.0.0.1:${(server.address() as AddressInfo).port}/oauth/token`
  const exchange = createTokenExchange([endpoint])

  expect(await exchange(endpoint, { code: 'good', redirect_uri: 'a b' })).toEqual({ access_token: 't' })
  await expect(exchange(endpoint, { code: 'bad' })).rejects.toThrow(
    'Token exchange failed: 400 {"error":"invalid_grant"}',
  )
  // The same server with another path: the whole address has to match, not just the host.
  await expect(exchange(endpoint.replace('token', 'other'), { code: 'good' })).rejects.toThrow('refused')
  // Two bodies for three calls, so the refused one never left the program. The space in `a b`
  // arrives as a plus, as in a form.
  expect(received).toEqual(['code=good&redirect_uri=a+b', 'code=bad'])
  server.close()
})
