/*
 * Sends addresses through the parser and writes the resulting state back as a query. As defaults
 * are left out when writing, an empty object stands for the default view: trending posts from
 * everyone.
 */
import { expect, test } from 'vitest'
import { exploreSearchRoute, parseExploreQuery, switchExploreTab, toExploreQuery } from './explore-query.ts'

/**
 * Five more than the 20 games that are kept.
 */
const many = Array.from({ length: 25 }, (_, index) => `g${index}`)

// In the third case, the first sort is null, so the default order applies although POPULAR would
// be valid. The last one needs a check for own properties, as a plain lookup would find the
// inherited constructor.
test.each([
  ['nothing', {}, {}],
  ['a search of blanks alone', { q: '  ', tab: 'players' }, { tab: 'players' }],
  ['the first of several values', { tab: ['reviews', 'posts'], sort: [null, 'POPULAR'] }, { tab: 'reviews' }],
  ['an order of another tab', { sort: 'LOWEST_RATED' }, {}],
  ['an order of this tab', { tab: 'reviews', sort: 'LOWEST_RATED' }, { tab: 'reviews', sort: 'LOWEST_RATED' }],
  ['an audience for posts', { scope: 'CONNECTIONS' }, {}],
  ['an audience in small letters', { tab: 'players', scope: 'connections' }, { tab: 'players' }],
  ['games for players', { tab: 'players', games: 'a,b' }, { tab: 'players' }],
  ['games with gaps and repeats', { games: ' a ,,b,a' }, { games: 'a,b' }],
  ['too many games', { games: many.join(',') }, { games: many.slice(0, 20).join(',') }],
  ['a search with filters', { q: ' mario ', tab: 'games', sort: 'RECENT', games: 'a' }, { q: 'mario', tab: 'games' }],
  ['a search on no such tab', { q: 'mario', tab: 'shops' }, { q: 'mario' }],
  ['a name that every object has', { tab: 'constructor' }, {}],
])('an address with %s leads to a valid view', (_, query, written) => {
  expect(toExploreQuery(parseExploreQuery(query))).toEqual(written)
})

test('changing the tab keeps the filters that it also has, and a search stays a search', () => {
  const playlists = parseExploreQuery({ tab: 'playlists', sort: 'RECENT', scope: 'CONNECTIONS', games: 'a,b' })
  const players = switchExploreTab(playlists, 'players')
  // The order goes back to the tab's default, although players can be sorted by RECENT, too. The
  // games are dropped, as players have no such filter.
  expect(toExploreQuery(players)).toEqual({ tab: 'players', scope: 'CONNECTIONS' })
  expect(toExploreQuery(switchExploreTab(players, 'posts'))).toEqual({})
  const search = parseExploreQuery(exploreSearchRoute(' rain ').query as Record<string, string>)
  expect(toExploreQuery(switchExploreTab(search, 'reviews'))).toEqual({ tab: 'reviews', q: 'rain' })
})
