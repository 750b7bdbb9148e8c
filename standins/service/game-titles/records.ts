const REVIEW_REASONS = ['NAME_TOO_SHORT', 'AMBIGUOUS_MATCH', 'INSUFFICIENT_EVIDENCE'] as const
export type ReviewReason = (typeof REVIEW_REASONS)[number]

/** A game, independent of the shops that list it. */
export interface GameTitle {
  titleId: string
  canonicalName: string
  releaseYear: number | null
  developer: string | null
  /** Why staff must check it. */
  reviewReason: ReviewReason | null
  /** Staff have checked it, so no job changes it any more. */
  isSettled: boolean
}

/** A game's entry in one shop. */
export interface TitleListing {
  externalGameId: string
  source: string
  name: string
  releaseYear: number | null
  developer: string | null
  /** Null until the next job assigns a title. */
  titleId: string | null
}
