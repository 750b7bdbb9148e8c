/*
 * Gives admins the lists and actions for keeping game titles in order. Both lists ask `gameTitles`
 * for titles, cut out one page and shape the rows with `view`; the review queue adds why a title
 * waits and which others share its name. Merge, split and confirm pass the ids from the path to
 * `gameTitles` and return its answer.
 */
import { rowsOfPage } from '../http/paging.ts'
import { route, type Route } from '../http/router.ts'
import type { Service } from '../topics.ts'
import type { GameTitle } from './records.ts'

/** For these lists, the size of a page is called `limit`. */
const pageAsked = (query: URLSearchParams) =>
  new URLSearchParams({ size: query.get('limit') ?? '10', page: query.get('page') ?? '0' })

export function gameTitleRoutes({ gameTitles }: Service): Route[] {
  // The renamed parts of the pattern drop `titleId` and `developer` from the listings, since the
  // title around them states its own.
  const view = (title: GameTitle) => ({
    titleId: title.titleId,
    canonicalName: title.canonicalName,
    releaseYear: title.releaseYear,
    developer: title.developer,
    listings: gameTitles.listingsOf(title).map(({ titleId: _titleId, developer: _developer, ...listing }) => listing),
  })
  // Candidates go through `view`, because `reviewView` would look up candidates of candidates in
  // turn.
  const reviewView = (title: GameTitle) => ({
    ...view(title),
    reviewReason: title.reviewReason,
    candidates: gameTitles.sameNamed(title).map(view),
  })

  return [
    route('GET /api/management/game-titles/review-queue', { access: 'admin' }, ({ query }) => {
      // The total counts the matches before paging, while candidates are looked up just for the
      // rows of the page.
      const found = gameTitles.toReview(query.get('search') ?? '', query.get('reason'))
      return { items: rowsOfPage(found, pageAsked(query)).map(reviewView), total: found.length }
    }),
    route('GET /api/management/game-titles/search', { access: 'admin' }, ({ query }) =>
      rowsOfPage(gameTitles.search(query.get('search') ?? ''), pageAsked(query)).map(view),
    ),
    route('POST /api/management/game-titles/:titleId/merge-into/:targetId', { access: 'admin' }, ({ params }) =>
      gameTitles.merge(params.titleId, params.targetId),
    ),
    route('POST /api/management/game-titles/listings/:externalGameId/split', { access: 'admin' }, ({ params }) =>
      gameTitles.split(params.externalGameId),
    ),
    route('PATCH /api/management/game-titles/:titleId/confirm', { access: 'admin' }, ({ params }) =>
      gameTitles.confirm(params.titleId),
    ),
  ]
}
