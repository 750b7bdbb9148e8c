/*
 * Checks the helpers for writing a review on plain objects: the shops offered, the listing id that
 * is sent, the lookup of a rating by game, the comparison of drafts and the star keys. The shared
 * game is itself STANDALONE and lists XBOX twice, so that both the skipping and the removal of
 * duplicates show.
 */
import { expect, test } from 'vitest'
import {
  defaultPlayedOn,
  draftDiffers,
  findRatingForGame,
  indexRatingsByGame,
  listingIdForPlayedOn,
  playedOnOptions,
  ratingToDraft,
  starKeyStep,
  toReviewGame,
} from './review-games.ts'

const onXbox = { externalGameId: 'x1', source: 'XBOX' }
const reach = {
  externalGameId: 's1',
  name: 'Hollow Reach',
  source: 'STANDALONE',
  platforms: [{ externalGameId: 's1', source: 'STANDALONE' }, onXbox, { externalGameId: 'x2', source: 'XBOX' }],
}

test('a game is offered where it is sold first, and sent under that shop’s id', () => {
  const game = toReviewGame(reach)
  // Both STANDALONE entries and the second XBOX one are dropped. XBOX leads, and the known shops
  // follow without repeating it.
  expect(playedOnOptions(game)).toEqual(['XBOX', 'STEAM', 'EPIC', 'NINTENDO', 'PLAYSTATION'])
  expect([defaultPlayedOn(game), listingIdForPlayedOn(game, 'XBOX')]).toEqual(['XBOX', 'x1'])
  expect(listingIdForPlayedOn(game, 'EPIC')).toBe('s1')
})

test('a rating is found under every id of its game, the first one wins', () => {
  const first = { rating: 4, externalGame: reach }
  // The second rating claims "x1" as well, but the first already holds it through its XBOX
  // listing.
  const ratings = indexRatingsByGame([first, { rating: 1, externalGame: { ...reach, externalGameId: 'x1' } }])
  expect(findRatingForGame(ratings, { externalGameId: 'other', name: '', listings: [onXbox] })).toBe(first)
  expect(findRatingForGame(ratings, { externalGameId: 'other', name: '', listings: [] })).toBeUndefined()
})

test('blanks around a text change no draft', () => {
  const draft = ratingToDraft({ rating: 4, comment: 'Good', externalGame: reach })
  // Without `playedOn` the draft falls back to the game's own source, and STANDALONE counts as no
  // shop.
  expect(draft).toEqual({ stars: 4, text: 'Good', playedOn: '' })
  expect(draftDiffers(draft, { ...draft, text: ' Good ' })).toBe(false)
  expect(draftDiffers(draft, { ...draft, playedOn: 'STEAM' })).toBe(true)
})

test.each([
  ['ArrowUp', 5, 5],
  ['ArrowLeft', 1, 1],
  ['ArrowRight', 0, 1],
  ['End', 2, 5],
  ['a', 2, undefined],
])('%s at %i stars chooses %s', (key, stars, expected) => {
  expect(starKeyStep(key, stars)).toBe(expected)
})
