const REVIEW_REASONS = ['NAME_TOO_SHORT', 'AMBIGUOUS_MATCH', 'INSUFFICIENT_EVIDENCE'] as const
export type ReviewReason = (typeof REVIEW_REASONS)[number]

/** One game, whatever shops list it. */
export interface GameTitle {
  titleId: string
  canonicalName: string
  releaseYear: number | null
  developer: string | null
  /** Why a person has to look at it. */
  reviewReason: ReviewReason | null
  /** A person has; no job changes it any more. */
  isSettled: boolean
}

/** A game as one shop lists it. */
export interface TitleListing {
  externalGameId: string
  source: string
  name: string
  releaseYear: number | null
  developer: string | null
  /** None until the next job gives it one. */
  titleId: string | null
}
