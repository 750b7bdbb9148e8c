/*
 * Checks the swipe quota and the shared decks through the HTTP routes of a running test service.
 * Both tests share its data and a clock that can be moved forward, so no test has to wait for a
 * deck or for the next day.
 */
import { beforeAll, expect, test } from 'vitest'
import type { Session } from '../sign-in-as.ts'
import { runTestService } from '../test-service.ts'

const DAY_MS = 24 * 3_600_000

let passedMs = 0
/**
 * Raising passedMs moves the service's clock. It applies to the tests that follow as well.
 */
const now = () => Date.now() + passedMs
let [mirelle, brandt]: Session[] = []

/**
 * 1e6 seconds are more than 11 days, so the sessions outlive the day that is skipped below.
 */
const service = runTestService({ tokenSeconds: 1e6, now })

beforeAll(async () => {
  ;[mirelle, brandt] = await Promise.all(['mirelle', 'brandt'].map((name) => service.as(name)))
})

/**
 * Passing undefined as the player also means Mirelle, because the default applies. An empty answer
 * is read as null.
 */
async function ask(route: string, player = mirelle, body?: object) {
  const response = await service.call(route, player, body)
  return { status: response.status, body: JSON.parse((await response.text()) || 'null') }
}

test('the number of swipes a day is limited, and one that is sent twice counts once', async () => {
  const OWN = '/api/pathlume/swipe/player-mirelle'
  expect((await ask(`GET ${OWN}`)).body).toMatchObject({ poolStatus: 'BUILDING', items: [] })
  // The first request started the building, which takes 4000 ms by the service's clock.
  passedMs += 5000
  const { body: deck } = await ask(`GET ${OWN}`)
  const [first, second] = deck.items.map(
    (card: { externalGame: { externalGameId: string } }) => card.externalGame.externalGameId,
  )
  await ask('POST /__test/pathlume', undefined, { player: 'mirelle', remaining: 1 })
  const like = (gameId: string) => ask(`POST ${OWN}`, mirelle, { gameId, gameType: 'EXTERNAL', action: 'LIKE' })
  expect((await like(first)).status).toBe(200)
  // Nothing is left by now, but the game was already swiped, so the quota isn't checked.
  expect((await like(first)).status).toBe(200)
  expect(await like(second)).toMatchObject({ status: 429, body: { error: 'QUOTA_EXCEEDED', remaining: 0 } })
  passedMs += DAY_MS
  expect((await like(second)).body).toMatchObject({ used: 1 })
  expect((await ask(`GET ${OWN}`, brandt)).status).toBe(403)
})

test("a game that both friends like is a match for both, and strangers can't share a deck", async () => {
  // Each route names the partner, so hers contains Brandt's id and his contains Mirelle's.
  const [hers, his] = ['/api/pathlume/coop/player-brandt', '/api/pathlume/coop/player-mirelle']
  const matchesOf = async (route: string, player: Session | undefined) =>
    (await ask(`GET ${route}/matches`, player)).body.map(({ gameId }: { gameId: string }) => gameId)
  const { body: deck } = await ask(`GET ${hers}/deck`)
  // This must be a game that Brandt hasn't liked with her yet, or her swipe would already be a
  // match.
  const { externalGameId: gameId } = deck.recommendations.at(-1).externalGame
  const like = { gameId, gameType: 'EXTERNAL', action: 'LIKE' }

  expect((await ask(`POST ${hers}/swipe`, mirelle, like)).body).toMatchObject({ matched: false, duplicate: false })
  expect((await ask(`POST ${his}/swipe`, brandt, like)).body).toMatchObject({ matched: true, matchedGameId: gameId })
  expect([(await matchesOf(hers, mirelle))[0], (await matchesOf(his, brandt))[0]]).toEqual([gameId, gameId])
  // Only her like is withdrawn, yet the match vanishes from his list too, since it takes both.
  await ask(`DELETE ${hers}/matches/${gameId}`)
  expect(await matchesOf(his, brandt)).not.toContain(gameId)
  expect((await ask('GET /api/pathlume/coop/player-kestrel/deck')).status).toBe(403)
})
