/*
 * Checks how a playlist's draft adds, removes and switches games, and how it merges with changes
 * saved elsewhere. The same few games serve throughout: two are one game in different shops,
 * recognised by the ids they share, and the third is unrelated.
 */
import { expect, test } from 'vitest'
import type { Game } from '../../../domain/games/game.ts'
import { emptyDraft, inShop, rebase, rowKeysOf, shopsFor, toggleGame } from './playlist-draft.ts'

const listing = (externalGameId: string, source: string, storeLink: string | null = 'https://shop.example') => ({
  externalGameId,
  source,
  storeId: null,
  storeLink,
})
/**
 * Covers the shops' cases: two that sell the game, one without a link and a standalone version.
 */
const platforms = [listing('s', 'STEAM'), listing('e', 'EPIC'), listing('x', 'XBOX', null), listing('o', 'STANDALONE')]
const onSteam: Game = { ...listing('s', 'STEAM'), name: 'Saltmere', platforms }
const onEpic: Game = { ...listing('e', 'EPIC'), name: 'Saltmere', platforms }
const other: Game = { ...listing('b', 'STEAM'), name: 'Emberwake' }

// The Epic version shares its ids with the Steam one, so toggling it removes that entry instead of
// adding a second.
test.each([
  ['the same game from another shop goes', [onSteam, other], onEpic, 2, ['b']],
  ['a new game comes last', [onSteam], other, 2, ['s', 'b']],
  ['a full list takes none', [onSteam], other, 1, undefined],
])('%s', (_, games, game, limit, expected) => {
  expect(toggleGame(games, game, limit)?.map(({ externalGameId }) => externalGameId)).toEqual(expected)
})

const shops = (game: Game, taken: readonly string[]) =>
  shopsFor(game, (id) => taken.includes(id)).map(({ source }) => source)

test("a game can change to a shop that sells it and isn't in the list yet, and keeps its row", () => {
  // The current shop stays on offer although its id is taken.
  expect(shops(onSteam, ['s'])).toEqual(['STEAM', 'EPIC'])
  expect(shops(onSteam, ['s', 'e'])).toEqual(['STEAM'])
  // A standalone version is listed here because it is the current one.
  expect(shops({ ...onSteam, ...listing('o', 'STANDALONE', null) }, [])).toEqual(['STANDALONE', 'STEAM', 'EPIC'])

  // Steam isn't among these platforms, so the switch itself has to keep it as a way back.
  const moved = inShop({ ...onSteam, platforms: [listing('e', 'EPIC')] }, listing('e', 'EPIC'))
  expect(shops(moved, ['e'])).toEqual(['EPIC', 'STEAM'])
  // The key is the first of a game's sorted ids, 'e' for both versions, whichever shop is chosen.
  // The second one gets a suffix to stay unique.
  expect(rowKeysOf([moved, onSteam, other])).toEqual(['e', 'e#1', 'b'])
})

const listOf = (ids: string) => [...ids].map((id): Game => ({ ...listing(id, 'STEAM'), name: id }))

// From 'abc', the player made 'cbad' and the other window 'ace'. The player's order holds, b goes
// because the other window removed it, d stays as the player's addition, and e comes last: 'cade'.
// An untouched list simply takes over the other one.
test.each([
  ['a list that the player has changed, too', 'cbad', 'ace', 'cade'],
  ['a list that they left alone', 'abc', 'cab', 'cab'],
])('saving keeps changes that another window has made to %s', (_, wanted, now, merged) => {
  const before = { ...emptyDraft, title: 'Later', games: listOf('abc') }
  const theirs = { ...before, title: 'Never', isPrivate: true, games: listOf(now) }
  // Both sides changed the title, and the player's wins; the privacy setting, which they left
  // alone, follows the other window.
  expect(rebase({ ...before, title: 'Soon', games: listOf(wanted) }, before, theirs)).toEqual({
    ...theirs,
    title: 'Soon',
    games: listOf(merged),
  })
})

const draftWith = (...games: Game[]) => ({ ...emptyDraft, games })
const gamesAfter = (wanted: Game[], before: Game[], now: Game[]) =>
  rebase(draftWith(...wanted), draftWith(...before), draftWith(...now)).games

// The starting list is always Steam, then the unrelated game. A game that still has its starting
// id follows the other window's shop, while a changed id counts as the player's choice.
test.each([
  ['a game stays in the shop to which another window has moved it', [other, onSteam], [onEpic, other], [other, onEpic]],
  ['the player’s own choice of a shop holds', [other, onEpic], [onSteam, other], [other, onEpic]],
  ['a game that the player has taken out stays out', [other], [onEpic, other], [other]],
])('%s', (_, wanted, now, expected) => expect(gamesAfter(wanted, [onSteam, other], now)).toEqual(expected))

test('a game that two windows have added from different shops is only listed once', () => {
  // Neither version was there before, so the player's is kept and the other is recognised as the
  // same game.
  expect(gamesAfter([other, onEpic], [other], [other, onSteam])).toEqual([other, onEpic])
})
