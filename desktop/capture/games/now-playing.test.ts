import { createServer, type Server } from 'node:http'
import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createNowPlayingReporter, type NowPlayingReporter } from './now-playing.ts'

let server: Server
let reporter: NowPlayingReporter
let heard: string[]
let statuses: number[]
let token: string | undefined
let enabled: boolean
let hold: Promise<void> | undefined

/** Only the time of the timers stands still. */
beforeEach(async () => {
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
    await hold
    response.writeHead(statuses.shift() ?? 204).end()
  }).listen(0, '127.0.0.1')
  await once(server, 'listening')
  reporter = createNowPlayingReporter({
    serviceUrl: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    accessToken: () => token,
    isEnabled: () => enabled,
    catalogue: {
      steamCatalogEntry: async (path) => (path.startsWith('steam') ? { externalGameId: path, name: 'S' } : undefined),
      lookupGameByName: async (name) => ({ externalGameId: name.toLowerCase(), name: name.replace('Mail', 'Male') }),
    },
  })
})
afterEach(async () => {
  await reporter.stop()
  vi.useRealTimers()
  vi.restoreAllMocks()
  server.close()
})

async function hears(...lines: string[]) {
  while (heard.length < lines.length) await new Promise(setImmediate)
  for (let turn = 0; turn < 50; turn += 1) await new Promise(setImmediate)
  expect(heard).toEqual(lines)
  heard = []
}

test('the service hears of the game once, then every minute, and when it ends', async () => {
  reporter.setSession({ game: undefined })
  await hears()
  vi.advanceTimersByTime(5_000)
  reporter.setSession({ game: 'Halo', exePath: 'a' })
  await hears('POST one halo since 0')
  reporter.refresh()
  reporter.setSession({ game: 'Halo 3', exePath: 'A', fromWindow: true }) // the same program under its window's title
  await hears('POST one halo 3 since 0')
  vi.advanceTimersByTime(60_000)
  await hears('POST one halo 3 since 0')
  reporter.setSession({ game: 'Portal', exePath: 'steam1' })
  await hears('POST one steam1 since 65')
  reporter.setSession({ game: 'Mail', fromWindow: true }) // the catalogue has something else under that name
  await hears('DELETE one')
  reporter.setSession({ game: 'Halo' })
  await hears('POST one halo since 65')
  enabled = false
  reporter.refresh()
  await hears('DELETE one')
})

test('signing out takes the report back with the token that has just gone', async () => {
  reporter.setSession({ game: 'Halo' })
  await hears('POST one halo since 0')
  reporter.forget()
  token = undefined
  await hears('DELETE one')
  token = 'two'
  reporter.refresh()
  await hears('POST two halo since 0')

  let release = () => {}
  hold = new Promise((resolve) => (release = resolve))
  reporter.setSession({ game: 'Portal' })
  while (heard.length === 0) await new Promise(setImmediate)
  reporter.forget()
  token = undefined
  release()
  await hears('POST two portal since 0', 'DELETE two')
})

test('a busy service is asked once more', async () => {
  statuses = [429, 429]
  reporter.setSession({ game: 'Halo' })
  await hears('POST one halo since 0')
  vi.advanceTimersByTime(1_500)
  await hears('POST one halo since 0')
  vi.advanceTimersByTime(10_000)
  await hears()
})
