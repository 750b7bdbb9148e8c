/*
 * Answers one query with matching players, posts, playlists, reviews, hashtags and games. Query
 * and texts are brought to the same plain form and compared by containment. Posts, playlists and
 * reviews come from lists already narrowed to the viewer, and the shelves tell which texts and
 * games belong to an item.
 */
import { playlistShelf, postShelf, reviewShelf, type Shelf } from '../browse/shelves.ts'
import { findGameById, searchGames } from '../games/catalogue.ts'
import type { Game } from '../games/records.ts'
import { gameView } from '../games/views.ts'
import { route, type Route } from '../http/router.ts'
import { playlistSummary } from '../playlists/views.ts'
import { hashtagsOf } from '../posts/hashtags.ts'
import { postView } from '../posts/views.ts'
import { reviewView } from '../reviews/views.ts'
import type { Service } from '../topics.ts'
import { plainName, plainText } from './plain-text.ts'

const MAX_OF_A_KIND = 12

/**
 * Cuts after matching and ordering, so the best places are what remains.
 */
const firstOf = <Row>(rows: readonly Row[]) => rows.slice(0, MAX_OF_A_KIND)

/** A search over everything that the viewer may see. */
export function searchRoutes(service: Service): Route[] {
  const { people, posts, playlists, reviews, files } = service
  const shelves = { posts: postShelf(service), playlists: playlistShelf(service), reviews: reviewShelf(service) }

  const gamesFound = (games: readonly Game[]) => ({
    unifiedGames: games.map((game) => ({ gameType: 'EXTERNAL', externalGame: gameView(files, game) })),
    externalGames: undefined,
  })

  return [
    route('GET /api/search/global', { access: 'visitor', perMinute: 200 }, ({ player, query }) => {
      // One leading # or @ is dropped, so "#Clutch" is searched as "clutch".
      const wanted = plainText((query.get('query') ?? '').trim().replace(/^[#@]/, ''))
      // Every text contains the empty string, so without this exit an empty query would match
      // everything.
      if (!wanted) return { users: [], posts: [], playlists: [], reviews: [], hashtags: [], ...gamesFound([]) }
      const fits = (...texts: readonly (string | undefined)[]) =>
        texts.some((text) => plainText(text ?? '').includes(wanted))
      const wantedName = plainName(wanted)
      // A query of signs alone may leave an empty name key, which would fit every player, hence
      // the check.
      const isNamedSo = (name: string) => fits(name) || (wantedName !== '' && plainName(name).includes(wantedName))
      /** Items that contain the words come first, then those about a game with such a name. */
      function found<Row>({ textsOf, gamesOf }: Shelf<Row>, rows: readonly Row[]) {
        const named = rows.filter((row) => fits(...textsOf(row)))
        const about = rows.filter((row) => fits(...gamesOf(row).map((id) => findGameById(id)?.name)))
        // A set keeps the first place of each row, so one that matches by text and by game appears
        // once, among the text matches.
        return firstOf([...new Set([...named, ...about])])
      }
      const startsWith = (text: string) => plainText(text).startsWith(wanted)
      const visiblePosts = posts.offeredTo(player)
      // Tags are gathered from visible posts only, so a hidden post can't give its tags away.
      const tags = new Set(visiblePosts.flatMap(hashtagsOf))

      return {
        users: firstOf(
          people
            .cardsFor(player)
            .filter(({ displayName }) => isNamedSo(displayName))
            .toSorted((a, b) => Number(startsWith(b.displayName)) - Number(startsWith(a.displayName))),
        ),
        posts: found(shelves.posts, visiblePosts).map((post) => postView(service, post, player)),
        playlists: found(shelves.playlists, playlists.visibleTo(player)).map((playlist) =>
          playlistSummary(service, playlist, player),
        ),
        reviews: found(shelves.reviews, reviews.visibleTo(player)).map((review) => reviewView(service, review)),
        hashtags: firstOf([...tags].filter((tag) => fits(tag))),
        ...gamesFound(firstOf(searchGames(wanted))),
      }
    }),
  ]
}
