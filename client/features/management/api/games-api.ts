import { api, authJsonConfig, authMultipartConfig, path } from '../../../core/service/http.ts'
import type { Page } from '../../../core/service/page.ts'
import { logged } from '../../../core/service/quiet.ts'
import { given, type ItemsPage } from './items-page.ts'
import { TRANSFER_MS } from './patience.ts'

/** One game, whatever shops list it. */
export interface GameTitle {
  readonly titleId: string
  readonly canonicalName: string
  readonly releaseYear?: number | null
  readonly developer?: string | null
  readonly listings: readonly GameListing[]
}

/** A game as one shop lists it. */
export interface GameListing {
  readonly externalGameId: string
  readonly source: string
  readonly name: string
  readonly releaseYear?: number | null
}

export type TitleReviewReason = 'NAME_TOO_SHORT' | 'AMBIGUOUS_MATCH' | 'INSUFFICIENT_EVIDENCE'

/** A title that the service could not decide by itself. */
export interface TitleToReview extends GameTitle {
  readonly reviewReason?: TitleReviewReason | null
  /** Titles of the same name. */
  readonly candidates: readonly GameTitle[]
}

export type GameIconStatus = 'ACTIVE' | 'LOCKED' | 'REJECTED'

/** An icon that a player's computer read out of a game's own file. */
export interface GameIcon {
  readonly gameProcessIconId: string
  readonly displayName: string
  readonly executable?: string | null
  readonly iconUrl?: string | null
  readonly status: GameIconStatus
  readonly submittedByDisplayName?: string | null
  /** How many other players sent the same picture. */
  readonly agreementCount: number
  readonly createdAt: string
  readonly linkedExternalGameId?: string | null
  readonly linkedExternalGameName?: string | null
}

export type GameIconChange =
  | { readonly status: 'ACTIVE' | 'LOCKED' }
  | { readonly linkedExternalGameId: string }
  | { readonly unlink: true }

export type GameClaimStatus = 'PENDING' | 'APPROVED' | 'REJECTED'

/** A player says that a game is theirs. */
export interface GameClaim {
  readonly claimId: string
  readonly game: { readonly name: string; readonly storeId: string; readonly storeLink?: string | null }
  readonly displayName?: string | null
  readonly contactEmail?: string | null
  readonly proofUrl: string
  readonly message?: string | null
  readonly status: GameClaimStatus
  readonly createdAt: string
  readonly reviewedAt?: string | null
  readonly reviewNote?: string | null
}

const TITLES = '/api/management/game-titles'

export const gamesApi = {
  getGameTitleReviewQueue: (limit: number, page: number, search: string, reason?: TitleReviewReason | '') =>
    logged(
      api.get<ItemsPage<TitleToReview>>(`${TITLES}/review-queue`, {
        ...authJsonConfig(),
        query: { limit, page, search: given(search), reason: given(reason) },
      }),
      'Failed to load game title review queue:',
    ),
  searchGameTitles: (search: string, limit: number) =>
    logged(
      api.get<readonly GameTitle[]>(`${TITLES}/search`, { ...authJsonConfig(), query: { search, limit } }),
      'Failed to search game titles:',
    ),
  /** The first one goes; its listings move to the second. */
  mergeGameTitles: (titleId: string, targetId: string) =>
    logged(
      api.post(`${TITLES}${path`/${titleId}/merge-into/${targetId}`}`, undefined, authJsonConfig()),
      'Failed to merge game titles:',
    ),
  splitGameTitleListing: (externalGameId: string) =>
    logged(
      api.post(`${TITLES}${path`/listings/${externalGameId}/split`}`, undefined, authJsonConfig()),
      'Failed to split game title listing:',
    ),
  confirmGameTitle: (titleId: string) =>
    logged(
      api.patch(`${TITLES}${path`/${titleId}/confirm`}`, undefined, authJsonConfig()),
      'Failed to confirm game title:',
    ),

  listGameIcons: (status: GameIconStatus | '', page: number, size: number) =>
    api.get<ItemsPage<GameIcon>>('/api/management/game-icons', {
      ...authJsonConfig(),
      query: { status: given(status), page, size },
    }),
  updateGameIcon: (iconId: string, change: GameIconChange) =>
    api.patch(path`/api/management/game-icons/${iconId}`, change, authJsonConfig()),
  rejectGameIcon: (iconId: string) =>
    api.post(path`/api/management/game-icons/${iconId}/reject`, undefined, authJsonConfig()),
  reopenGameIcon: (iconId: string) =>
    api.post(path`/api/management/game-icons/${iconId}/reopen`, undefined, authJsonConfig()),
  replaceGameIcon(iconId: string, file: File) {
    const form = new FormData()
    form.append('file', file)
    return api.post(path`/api/management/game-icons/${iconId}/image`, form, {
      ...authMultipartConfig(),
      timeoutMs: TRANSFER_MS,
    })
  },

  listGameClaims: (status: GameClaimStatus | '', page: number, size: number) =>
    api.get<Page<GameClaim>>('/api/management/game-claims', {
      ...authJsonConfig(),
      query: { status: given(status), page, size },
    }),
  reviewGameClaim: (claimId: string, action: 'approve' | 'reject', note: string) =>
    api.post(path`/api/management/game-claims/${claimId}/${action}`, note ? { note } : {}, authJsonConfig()),
}
