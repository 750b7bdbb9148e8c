/*
 * Checks that two friends who like the same game get a match in either order, with one player at
 * the page and the friend acting straight on the service. The deck's two ends give each half its
 * own game, so that the first match is not mistaken for the second. The halves depend on their
 * order, because the page opened in the first stays open for the second.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { SwipeCard } from '../client/domain/pathlume/swipe-card.ts'
import { callAs, type Session, signInAs } from '../standins/service/sign-in-as.ts'
import { type Kestova, startKestova } from './kestova.ts'
import { signIn } from './sign-in.ts'

let kestova: Kestova
beforeAll(async () => {
  kestova = await startKestova()
  await signIn(kestova)
})
afterAll(() => kestova?.stop())

test('a game that two friends like is a match, whoever liked it last', async () => {
  const { page, serviceUrl } = kestova
  const [mirelle, brandt] = await Promise.all(
    ['mirelle', 'brandt'].map((name) => signInAs(serviceUrl, `email|player-${name}`)),
  )
  const like = (player: Session | undefined, friend: string, { externalGame, gameType }: SwipeCard) => {
    const choice = { gameId: externalGame?.externalGameId, gameType, action: 'LIKE' }
    return callAs(serviceUrl, `POST /api/pathlume/coop/player-${friend}/swipe`, player, choice)
  }
  const answer = await callAs(serviceUrl, 'GET /api/pathlume/coop/player-brandt/deck', mirelle)
  const { recommendations } = (await answer.json()) as { recommendations: SwipeCard[] }
  const [first, last] = [recommendations[0]!, recommendations.at(-1)!]

  await like(brandt, 'mirelle', first)
  await page.goto('http://kestova.localhost/pathlume/coop/player-brandt')
  await page.getByRole('group', { name: first.externalGame!.name }).press('ArrowUp')
  await expect
    .poll(() => page.locator('.toast-stack').innerText())
    .toContain(`both want to play ${first.externalGame!.name}`)

  // Both likes bypass the page here, and it is not reloaded, so the match has to reach the open
  // view by itself.
  await like(mirelle, 'brandt', last)
  await like(brandt, 'mirelle', last)
  await expect
    .poll(() => page.getByRole('complementary', { name: 'Matches' }).innerText())
    .toContain(last.externalGame!.name)
})
