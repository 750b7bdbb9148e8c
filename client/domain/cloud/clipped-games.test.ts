/*
 * Feeds made-up counts and a fake search to `matchClippedGames` and checks order, merging and
 * omissions.
 */
import { expect, test } from 'vitest'
import { matchClippedGames } from './clipped-games.ts'

test('the most clipped games come first, each once, without those that the catalogue cannot find', async () => {
  // Both spellings of Dust Quorum lead to one game, which keeps the larger count, 7, not the sum.
  const counts = Object.entries({
    Desktop: 90,
    'dust-quorum': 3,
    Saltmere: 5,
    'Dust Quorum': 7,
    Lost: 6,
    Broken: 4,
    Old: 0,
  })
  const games = await matchClippedGames(
    counts.map(([name, count]) => ({ name, count })),
    async (name) => {
      // A failed search may drop only its own game.
      if (name === 'Broken') throw new Error('no answer')
      return ['Saltmere 2', 'Saltmere', 'Dust Quorum', 'Old'].map((each) => ({ externalGameId: each, name: each }))
    },
  )
  expect(games.map(({ game, clipCount }) => [game.name, clipCount])).toEqual([
    ['Dust Quorum', 7],
    ['Saltmere', 5],
  ])
})
