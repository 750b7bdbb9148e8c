import type { GameClaim } from '../account.ts'
import type { Game } from '../games.ts'
import type { Page, PageQuery } from '../pages.ts'
import type { ItemsPage } from './items.ts'

/** One game, whatever shops list it. */
export interface GameTitle {
  readonly titleId: string
  readonly canonicalName: string
  readonly releaseYear?: number | null
  readonly developer?: string | null
  readonly listings: readonly TitleListing[]
}

/** A game as one shop lists it. */
export interface TitleListing {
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

/** With all that its player said of it. */
export interface ClaimToReview extends GameClaim {
  readonly game: Pick<Game, 'name' | 'storeId' | 'storeLink'>
  readonly displayName?: string | null
  readonly contactEmail?: string | null
  readonly proofUrl: string
  readonly message?: string | null
  readonly reviewedAt?: string | null
}

interface Verdict {
  /** The player reads it. */
  readonly note?: string
}

export interface StaffGameCalls {
  'GET /api/management/game-titles/review-queue': {
    query: {
      limit: number
      page: number
      search?: string | undefined
      reason?: TitleReviewReason | undefined
    }
    answer: ItemsPage<TitleToReview>
  }
  'GET /api/management/game-titles/search': {
    query: { search: string; limit: number }
    answer: readonly GameTitle[]
  }
  /** The first one goes; its listings move to the target. */
  'POST /api/management/game-titles/:titleId/merge-into/:targetId': object
  'POST /api/management/game-titles/listings/:externalGameId/split': object
  'PATCH /api/management/game-titles/:titleId/confirm': object

  'GET /api/management/game-icons': {
    query: PageQuery & { status?: GameIconStatus | undefined }
    answer: ItemsPage<GameIcon>
  }
  'PATCH /api/management/game-icons/:iconId': { body: GameIconChange }
  'POST /api/management/game-icons/:iconId/reject': object
  'POST /api/management/game-icons/:iconId/reopen': object
  'POST /api/management/game-icons/:iconId/image': { form: { file: File } }

  'GET /api/management/game-claims': {
    query: PageQuery & { status?: GameClaim['status'] | undefined }
    answer: Page<ClaimToReview>
  }
  'POST /api/management/game-claims/:claimId/approve': { body: Verdict }
  'POST /api/management/game-claims/:claimId/reject': { body: Verdict }
}
