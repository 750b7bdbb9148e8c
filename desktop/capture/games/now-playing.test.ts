/*
 * Runs the reporter against a real HTTP server on the loopback address while the clock is fake.
 * The server writes each request into `heard` as one line, such as `POST one halo since 0`, and
 * the tests compare these lines. They steer the reporter through `token` and `enabled`, which its
 * callbacks read afresh, and the server through `statuses` and `hold`. All of this is set anew
 * before each test.
 */
import { createServer, type Server } from 'node:http'
import { EventEmitter, once } from 'node:events'
import type { AddressInfo } from 'node:net'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createNowPlayingReporter, type NowPlayingReporter } from './now-playing.ts'

let server: Server
let reporter: NowPlayingReporter
let heard: string[]
let statuses: number[]
let token: string | undefined
let enabled: boolean
let hold: Promise<unknown> | undefined

/** Only the time of the timers stands still. */
beforeEach(async () => {
  // `setImmediate` must stay real, because `requests` turns on it while the network traffic goes
  // on. Starting at 0 makes every start time a small number of seconds.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'], now: 0 })
  vi.spyOn(console, 'log').mockImplementation(() => {})
  heard = []
  statuses = []
  token = 'one'
  enabled = true
  hold = undefined
  server = createServer(async (request, response) => {
    const body = JSON.parse((await request.toArray()).join('') || '{}') as {
      externalGameId?: string
      startedAt?: string
    }
    const seconds = Date.parse(body.startedAt ?? '') / 1_000
    const game = body.externalGameId ? ` ${body.externalGameId} since ${seconds}` : ''
    heard.push(`${request.method} ${request.headers.authorization?.slice(7)}${game}`)
    // The request is noted before this wait, so a test can see that it has arrived while its
    // answer is held back.
    await hold
    response.writeHead(statuses.shift() ?? 204).end()
  }).listen(0, '127.0.0.1')
  await once(server, 'listening')
  reporter = createNowPlayingReporter({
    serviceUrl: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    accessToken: () => token,
    isEnabled: () => enabled,
    catalogue: {
      // A Steam path serves as its own id, which shows in `heard` whether the path or the name
      // found the game.
      steamCatalogEntry: async (path) => (path.startsWith('steam') ? { externalGameId: path, name: 'S' } : undefined),
      lookupGameByName: async (name) => ({ externalGameId: name.toLowerCase(), name: name.replace('Mail', 'Male') }),
    },
  })
})
afterEach(async () => {
  // If a game is still reported, stopping sends a DELETE and waits for the answer, so the server
  // has to close after this.
  await reporter.stop()
  vi.useRealTimers()
  vi.restoreAllMocks()
  server.close()
})

/** What the service has heard since it was last asked, once it is at least so much and nothing follows. */
async function requests(count: number) {
  while (heard.length < count) await new Promise(setImmediate)
  // These extra turns give an unwanted request time to arrive; without them `requests(0)` would
  // prove nothing.
  for (let turn = 0; turn < 50; turn += 1) await new Promise(setImmediate)
  return heard.splice(0)
}

test('the service hears of the game once, then every minute, and when it ends', async () => {
  reporter.setSession({ game: undefined })
  expect(await requests(0)).toEqual([])
  vi.advanceTimersByTime(5_000)
  // The nameless session began at 0 and this one continues it, hence `since 0` although five
  // seconds have passed.
  reporter.setSession({ game: 'Halo', exePath: 'a' })
  expect(await requests(1)).toEqual(['POST one halo since 0'])
  // Both calls fall into the same tick, so the first update already sees Halo 3, and the second
  // finds nothing new to send.
  reporter.refresh()
  reporter.setSession({ game: 'Halo 3', exePath: 'A', fromWindow: true }) // the same program under its window's title
  expect(await requests(1)).toEqual(['POST one halo 3 since 0'])
  vi.advanceTimersByTime(60_000)
  expect(await requests(1)).toEqual(['POST one halo 3 since 0'])
  // Another path means another game, so the start is now 5 + 60 = 65 seconds.
  reporter.setSession({ game: 'Portal', exePath: 'steam1' })
  expect(await requests(1)).toEqual(['POST one steam1 since 65'])
  reporter.setSession({ game: 'Mail', fromWindow: true }) // the catalogue has something else under that name
  expect(await requests(1)).toEqual(['DELETE one'])
  reporter.setSession({ game: 'Halo' })
  expect(await requests(1)).toEqual(['POST one halo since 65'])
  enabled = false
  reporter.refresh()
  expect(await requests(1)).toEqual(['DELETE one'])
})

test('signing out takes the report back with the token that has just gone', async () => {
  reporter.setSession({ game: 'Halo' })
  expect(await requests(1)).toEqual(['POST one halo since 0'])
  // `forget` has to come before the token goes, since it reads the token for the DELETE at once.
  reporter.forget()
  token = undefined
  expect(await requests(1)).toEqual(['DELETE one'])
  token = 'two'
  // The session outlives the sign-out, so the next account reports the same game with its old
  // start.
  reporter.refresh()
  expect(await requests(1)).toEqual(['POST two halo since 0'])

  const gate = new EventEmitter()
  hold = once(gate, 'open')
  reporter.setSession({ game: 'Portal' })
  // Looks at `heard` without emptying it, because the POST is still to be compared together with
  // the DELETE.
  while (heard.length === 0) await new Promise(setImmediate)
  reporter.forget()
  token = undefined
  gate.emit('open')
  expect(await requests(2)).toEqual(['POST two portal since 0', 'DELETE two'])
})

test('a busy service is asked once more', async () => {
  // The first 429 leads to a retry after 1.5 s; the second answers that retry, and no other
  // follows.
  statuses = [429, 429]
  reporter.setSession({ game: 'Halo' })
  expect(await requests(1)).toEqual(['POST one halo since 0'])
  vi.advanceTimersByTime(1_500)
  expect(await requests(1)).toEqual(['POST one halo since 0'])
  vi.advanceTimersByTime(10_000)
  expect(await requests(0)).toEqual([])
})
