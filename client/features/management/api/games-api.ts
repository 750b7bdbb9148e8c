/*
 * Wraps the staff routes for game titles, game icons and claims to games. Requests go through
 * `ask`, and then through `readResult` for the paged lists or `logged` for the search and the
 * changes. The lists arrive in two forms: titles and icons as `items` with a total, which `toPage`
 * converts, and claims with their entries in `content`, which need no conversion. Callers thus
 * read all three lists in the same way.
 */
import type {
  ClaimToReview,
  GameIconChange,
  GameIconStatus,
  TitleReviewReason,
} from '../../../../shared/service/management/games.ts'
import { ask } from '../../../core/service/ask.ts'
import { logged, readResult } from '../../../core/service/quiet.ts'
import { given, toPage } from './items-page.ts'
import { TRANSFER_MS } from './patience.ts'

export type {
  ClaimToReview,
  GameIcon,
  GameIconChange,
  GameIconStatus,
  GameTitle,
  TitleListing,
  TitleReviewReason,
  TitleToReview,
} from '../../../../shared/service/management/games.ts'

/**
 * Also used for the candidates in the review queue, so a field added here is needed there and in
 * the search as well.
 */
const TITLE = { titleId: '', listings: [{ externalGameId: '' }] } as const
const ICON = { gameProcessIconId: '', agreementCount: 0 } as const
const CLAIM = { claimId: '', game: { name: '' } } as const

/**
 * Looks up the full route by action, so that it stays a literal type that `ask` can be called
 * with.
 */
const VERDICTS = {
  approve: 'POST /api/management/game-claims/:claimId/approve',
  reject: 'POST /api/management/game-claims/:claimId/reject',
} as const

export const gamesApi = {
  // This route calls the page size `limit`, while the other lists use `size`. An empty search or
  // reason is left out of the query. `toPage` works out the number of pages from the total: 41
  // titles at 20 a page give 3.
  getGameTitleReviewQueue: (page: number, size: number, search: string, reason: TitleReviewReason | '') =>
    readResult(
      ask(
        'GET /api/management/game-titles/review-queue',
        { query: { limit: size, page, search: given(search), reason: given(reason) } },
        { needs: { items: [{ ...TITLE, candidates: [TITLE] }] } },
      ).then((answer) => toPage(answer, page, size)),
      'Failed to load game title review queue:',
    ),
  // Rejects if it fails, unlike the paged lists, so the caller needs a catch. The answer is a bare
  // array without a total, and `limit` is the one bound on its length.
  searchGameTitles: (search: string, limit: number) =>
    logged(
      ask('GET /api/management/game-titles/search', { query: { search, limit } }, { needs: [TITLE] }),
      'Failed to search game titles:',
    ),
  /** Deletes the first title, and moves its entries to the second. */
  mergeGameTitles: (titleId: string, targetId: string) =>
    logged(
      ask('POST /api/management/game-titles/:titleId/merge-into/:targetId', { titleId, targetId }),
      'Failed to merge game titles:',
    ),
  // Expects the id of a listing, which is its `externalGameId`, and not the id of the title that
  // contains it. Both are strings, so the compiler can't tell them apart.
  splitGameTitleListing: (externalGameId: string) =>
    logged(
      ask('POST /api/management/game-titles/listings/:externalGameId/split', { externalGameId }),
      'Failed to split game title listing:',
    ),
  confirmGameTitle: (titleId: string) =>
    logged(ask('PATCH /api/management/game-titles/:titleId/confirm', { titleId }), 'Failed to confirm game title:'),

  // Converted with `toPage` because the icons come as `items`. An empty status lists icons of
  // every status.
  listGameIcons: (status: GameIconStatus | '', page: number, size: number) =>
    readResult(
      ask(
        'GET /api/management/game-icons',
        { query: { status: given(status), page, size } },
        { needs: { items: [ICON] } },
      ).then((answer) => toPage(answer, page, size)),
      'Failed to list game icons:',
    ),
  updateGameIcon: (iconId: string, change: GameIconChange) =>
    logged(ask('PATCH /api/management/game-icons/:iconId', { iconId, body: change }), 'Failed to change a game icon:'),
  rejectGameIcon: (iconId: string) =>
    logged(ask('POST /api/management/game-icons/:iconId/reject', { iconId }), 'Failed to reject a game icon:'),
  reopenGameIcon: (iconId: string) =>
    logged(ask('POST /api/management/game-icons/:iconId/reopen', { iconId }), 'Failed to reopen a game icon:'),
  // The file is sent as a form field rather than as a JSON body. `TRANSFER_MS` allows 15 minutes,
  // since a slow upload could outlast a shorter limit.
  replaceGameIcon: (iconId: string, file: File) =>
    logged(
      ask('POST /api/management/game-icons/:iconId/image', { iconId, form: { file } }, { timeoutMs: TRANSFER_MS }),
      'Failed to replace a game icon:',
    ),

  // The status type is taken from `ClaimToReview`, so a status added there can be used as a filter
  // without a change here.
  listGameClaims: (status: ClaimToReview['status'] | '', page: number, size: number) =>
    readResult(
      ask(
        'GET /api/management/game-claims',
        { query: { status: given(status), page, size } },
        { needs: { content: [CLAIM] } },
      ),
      'Failed to list game claims:',
    ),
  // As with applications of creators, an empty note gives the body `{}`.
  reviewGameClaim: (claimId: string, action: 'approve' | 'reject', note: string) =>
    logged(ask(VERDICTS[action], { claimId, body: note ? { note } : {} }), 'Failed to review a game claim:'),
}
