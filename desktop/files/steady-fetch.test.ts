/*
 * Reads text through `steadyFetch` from a local server that behaves by path: `/slow` sends eight
 * parts and ends, `/stuck` sends the same parts but never ends, and `/silent` never answers at
 * all.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { steadyFetch } from './steady-fetch.ts'

/** Far longer than a busy machine pauses, and shorter than the slow file takes. */
const SILENCE_MS = 2500

/**
 * Eight parts, 400 ms apart, take about 3200 ms, more than the 2500 ms of silence allowed: `/slow`
 * arrives whole only because each part restarts the timer.
 */
const server = createServer(async ({ url }, response) => {
  if (url === '/silent') return
  for (let part = 0; part < 8; part += 1) {
    response.write(String(part))
    await wait(400)
  }
  if (url === '/slow') response.end()
})
let address: string

beforeAll(async () => {
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready))
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})
afterAll(() => {
  server.closeAllConnections()
  server.close()
})

const read = async (path: string) => (await steadyFetch(address + path, {}, SILENCE_MS)).text()

test('a slow file comes whole, however long it takes', async () => {
  expect(await read('/slow')).toBe('01234567')
})

test.each(['/silent', '/stuck'])('a server that says no more ends the wait: %s', async (path) => {
  await expect(read(path)).rejects.toThrow('timed out')
})
