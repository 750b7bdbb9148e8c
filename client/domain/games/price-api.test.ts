/*
 * Tests the batch price request against a stubbed fetch on a fake clock: its parts, gaps, retries
 * and sharing. fakePrices must come before ask, which runs the fake timers; the list it returns
 * fills as requests go out.
 */
import { expect, test, vi } from 'vitest'
import { SERVICE } from '../../test/fakes.ts'
import { setConfig } from '../../core/config.ts'
import { useGamePriceApi } from './price-api.ts'

interface Call {
  at: number
  keys: string[]
}

/** Answers every call with the next status, then with deals for all games asked about. */
function fakePrices(...statuses: number[]) {
  vi.useFakeTimers()
  setConfig({ serviceUrl: SERVICE, issuer: SERVICE, clientId: 'client', audience: 'api', siteUrl: SERVICE })
  const calls: Call[] = []
  vi.stubGlobal('fetch', async (_: string, { body }: { body: string }) => {
    const { games } = JSON.parse(body) as { games: { key: string }[] }
    const keys = games.map(({ key }) => key)
    calls.push({ at: Date.now(), keys })
    const status = statuses.shift() ?? 200
    return status === 200
      ? Response.json(Object.fromEntries(keys.map((key) => [key, []])))
      : new Response(null, { status })
  })
  return calls
}

const games = (count: number) => Array.from({ length: count }, (_, index) => ({ key: `g${index}`, title: 'Game' }))

async function ask(count: number) {
  const answer = useGamePriceApi().getGamePriceDealsBatch(games(count))
  // The failure handler is attached before the timers run, so a failed batch becomes a text to
  // compare and not an unhandled rejection.
  const keys = answer.then(
    (deals) => Object.keys(deals).length,
    ({ status }: { status: number }) => `failed ${status}`,
  )
  await vi.runAllTimersAsync()
  return keys
}

test('many games are asked about in parts, a little apart, and a part that fails leaves the others', async () => {
  const calls = fakePrices(200, 404)
  // The 450 games go out as 200, 200 and 50. The second part gets 404, which is not tried again,
  // so 200 + 50 = 250 remain.
  expect(await ask(450)).toBe(250)
  expect(calls.map(({ keys }) => keys.length)).toEqual([200, 200, 50])
  const gaps = calls.slice(1).map(({ at }, index) => at - (calls[index]?.at ?? 0))
  expect(Math.min(...gaps)).toBeGreaterThanOrEqual(400)
})

// The columns after the name are the statuses, the requests expected and the outcome, where 1
// counts the games answered.
test.each([
  ['the third try may succeed', [503, 503], 3, 1],
  ['three failures are enough', [503, 503, 503], 3, 'failed 503'],
  ['a refusal stands', [400], 1, 'failed 400'],
])('%s', async (_, statuses, tries, answer) => {
  const calls = fakePrices(...statuses)
  vi.spyOn(console, 'error').mockImplementation(() => {})
  expect(await ask(1)).toBe(answer)
  expect(calls).toHaveLength(tries)
})

test('two screens that ask for the same share one request', async () => {
  const calls = fakePrices()
  // Both start before either is answered, and equal lists give the same key.
  await Promise.all([ask(3), ask(3)])
  expect(calls).toHaveLength(1)
})
