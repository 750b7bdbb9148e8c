/*
 * Checks the review draft helpers and the star icons without mounting anything. Games and ratings
 * here have the shapes that the service types give them, with the shops in the optional
 * `platforms`. One game, STANDALONE itself and listed twice for XBOX, runs through the shop,
 * lookup and draft tests.
 */
import { expect, test } from 'vitest'
import type { Game } from '../games/game.ts'
import { type Rating, starIcons } from './rating.ts'
import {
  defaultPlayedOn,
  draftDiffers,
  findRatingForGame,
  indexRatingsByGame,
  listingIdForPlayedOn,
  playedOnOptions,
  ratingToDraft,
  starKeyStep,
} from './review-draft.ts'

const onXbox = { externalGameId: 'x1', source: 'XBOX' }
const reach: Game = {
  externalGameId: 's1',
  name: 'Hollow Reach',
  source: 'STANDALONE',
  platforms: [{ externalGameId: 's1', source: 'STANDALONE' }, onXbox, { externalGameId: 'x2', source: 'XBOX' }],
}
/**
 * Leaves `playedOn` out, so `ratingToDraft` has to derive the shop from the game.
 */
const ratingOf = (externalGame: Game): Rating => ({
  ratingId: 'r1',
  rating: 4,
  comment: 'Good',
  createdAt: '',
  user: { userId: 'u1', displayName: 'tamsin' },
  externalGame,
})

test('a game is offered where it is sold first, and sent under that shop’s id', () => {
  expect(playedOnOptions(reach)).toEqual(['XBOX', 'STEAM', 'EPIC', 'NINTENDO', 'PLAYSTATION'])
  expect([defaultPlayedOn(reach), listingIdForPlayedOn(reach, 'XBOX')]).toEqual(['XBOX', 'x1'])
  // No listing is from EPIC, so the game's own id is sent.
  expect(listingIdForPlayedOn(reach, 'EPIC')).toBe('s1')
})

test('a rating is found under every id of its game, the first one wins', () => {
  const first = ratingOf(reach)
  // Both ratings have the same content, so only `toBe` below, which compares identity, can tell
  // which of them was kept under "x1".
  const ratings = indexRatingsByGame([first, ratingOf({ ...reach, externalGameId: 'x1' })])
  const other = { externalGameId: 'other', name: '' }
  expect(findRatingForGame(ratings, { ...other, platforms: [onXbox] })).toBe(first)
  // A game without `platforms` is looked up by its own id alone.
  expect(findRatingForGame(ratings, other)).toBeUndefined()
})

test('blanks around a text change no draft', () => {
  const draft = ratingToDraft(ratingOf(reach))
  expect(draft).toEqual({ stars: 4, text: 'Good', playedOn: '' })
  expect(draftDiffers(draft, { ...draft, text: ' Good ' })).toBe(false)
  expect(draftDiffers(draft, { ...draft, playedOn: 'STEAM' })).toBe(true)
})

// The arrows stop at 5 and at 1, so no key leads back to 0. From 0, ArrowRight gives min(5, 0 + 1)
// = 1.
test.each([
  ['ArrowUp', 5, 5],
  ['ArrowLeft', 1, 1],
  ['ArrowRight', 0, 1],
  ['End', 2, 5],
  ['a', 2, undefined],
])('%s at %i stars chooses %s', (key, stars, expected) => {
  expect(starKeyStep(key, stars)).toBe(expected)
})

// At 3.5 the fourth star misses 4 - 3.5 = 0.5 and is drawn half; the fifth misses 1.5 and stays
// empty.
test.each([
  [0, '☆☆☆☆☆'],
  [3.5, '★★★½☆'],
  [5, '★★★★★'],
])('the stars of %s', (rating, stars) => {
  const signs: Record<string, string> = {
    'tabler-star-filled': '★',
    'tabler-star-half-filled': '½',
    'tabler-star': '☆',
  }
  expect(
    starIcons(rating)
      .map((icon) => signs[icon])
      .join(''),
  ).toBe(stars)
})
