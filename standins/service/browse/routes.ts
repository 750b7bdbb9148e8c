/*
 * Serves the community lists and the games that can be filtered by. Each kind of content comes as
 * a shelf, so one set of functions handles them all. A list takes the shelf's rows, filters them
 * in `found`, sorts them in `ordered` and shows them page by page. The lists of games count over
 * the same rows, but ignore the scope and the chosen games.
 */
import { findGameById, isSameGame } from '../games/catalogue.ts'
import { pageOf } from '../http/paging.ts'
import { Refusal } from '../http/refusal.ts'
import { route, type Route } from '../http/router.ts'
import type { Viewer } from '../people/records.ts'
import { plainText } from '../search/plain-text.ts'
import type { Service } from '../topics.ts'
import { playerShelf, playlistShelf, postShelf, reviewShelf, type Shelf } from './shelves.ts'

/** Lists of what the community has made, and of the games that it is about. */
export function browseRoutes(service: Service): Route[] {
  const [posts, playlists, reviews] = [postShelf(service), playlistShelf(service), reviewShelf(service)]
  const access = 'visitor'
  return [
    route('GET /api/community/browse/posts', { access }, pagesOf(posts)),
    route('GET /api/community/browse/users', { access }, pagesOf(playerShelf(service))),
    route('GET /api/community/browse/playlists', { access }, pagesOf(playlists)),
    route('GET /api/community/browse/reviews', { access }, pagesOf(reviews)),
    route('GET /api/community/browse/posts/games', { access }, gamesOf(posts)),
    route('GET /api/community/browse/playlists/games', { access }, gamesOf(playlists)),
    route('GET /api/community/browse/reviews/games', { access }, gamesOf(reviews)),
  ]
}

interface Question {
  readonly player: Viewer
  readonly query: URLSearchParams
}

/**
 * Takes a shelf and returns the handler for its route. Filtering and sorting come before paging,
 * so the pages are cut from the complete result.
 */
const pagesOf =
  <Row, View>(shelf: Shelf<Row, View>) =>
  ({ player, query }: Question) =>
    pageOf(ordered(shelf, found(shelf, player, query), query.get('sort')), query, (row) => shelf.view(row, player))

const gamesOf =
  <Row>(shelf: Shelf<Row>) =>
  ({ player, query }: Question) => {
    const search = plainText((query.get('search') ?? '').trim())
    // The search is for the games' names here, and it is applied after counting, so it doesn't
    // change the numbers.
    return countGames(shelf, player).filter(({ name }) => plainText(name).includes(search))
  }

function found<Row>(shelf: Shelf<Row>, viewer: Viewer, query: URLSearchParams): readonly Row[] {
  const isOfCircle = query.get('scope') === 'CONNECTIONS'
  if (isOfCircle && !viewer) throw new Refusal(401, 'SIGNED_OUT', 'Sign in to see what your friends made')
  const search = plainText((query.get('search') ?? '').trim())
  // Several ids are separated by commas, and empty pieces are dropped: `game-5,,game-3` asks for
  // two games.
  const games = (query.get('games') ?? '').split(',').filter(Boolean)
  const fits = (row: Row) => namesOf(shelf, row).some((text) => plainText(text ?? '').includes(search))
  // One match is enough: a playlist is listed if any of its games is any of those asked for, under
  // whichever shop's id.
  const isAbout = (row: Row) => shelf.gamesOf(row).some((id) => games.some((game) => isSameGame(id ?? '', game)))
  return shelf
    .rowsFor(viewer)
    .filter(
      (row) =>
        (!isOfCircle || shelf.isNear(viewer, row)) && (!search || fits(row)) && (games.length === 0 || isAbout(row)),
    )
}

/** The texts in which a search looks: those of the item, and the names of its games. */
const namesOf = <Row>(shelf: Shelf<Row>, row: Row) => [
  ...shelf.textsOf(row),
  ...shelf.gamesOf(row).map((id) => findGameById(id)?.name),
]

function ordered<Row>({ orders }: Shelf<Row>, rows: readonly Row[], sort: string | null): readonly Row[] {
  // Only the shelf's own names count, so a sort like `toString` can't pick up an inherited
  // function. Unknown names fall back to the first order, which is `TRENDING` for posts and
  // `RECENT` for reviews.
  const rank = (sort && Object.hasOwn(orders, sort) ? orders[sort] : undefined) ?? Object.values(orders)[0]
  if (!rank) return rows
  // Each row is ranked once before sorting. `TRENDING` reads the clock, and ranks that changed
  // between two comparisons would make the order unreliable.
  const ranks = new Map(rows.map((row) => [row, rank(row)]))
  // Equal ranks keep their places, so the newest-first order of the rows decides between them.
  return rows.toSorted((a, b) => (ranks.get(b) ?? 0) - (ranks.get(a) ?? 0))
}

/**
 * The games of all items, with their numbers. The shops' versions count as one game, and the most frequent comes first.
 */
function countGames<Row>(shelf: Shelf<Row>, viewer: Viewer) {
  const counts = new Map<string, number>()
  for (const row of shelf.rowsFor(viewer)) {
    // The id of the first listing stands for all versions of a game. The set makes a playlist with
    // both `game-3` and `game-3-steam` count once for that game.
    const ids = new Set(shelf.gamesOf(row).map((id) => findGameById(id)?.listings[0]?.externalGameId ?? ''))
    for (const id of ids) counts.set(id, (counts.get(id) ?? 0) + 1)
  }
  return [...counts]
    .flatMap(([externalGameId, count]) => {
      // Ids without a known game have no name and are left out. Equal counts are then sorted by
      // name.
      const name = findGameById(externalGameId)?.name
      return name ? { externalGameId, name, count } : []
    })
    .toSorted((a, b) => b.count - a.count || a.name.localeCompare(b.name))
}
