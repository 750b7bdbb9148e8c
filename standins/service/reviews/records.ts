export interface Review {
  ratingId: string
  slug: string
  userId: string
  /** The player's id and the key of the request that created the review, to recognise a repeated one. */
  requestKey?: string | undefined
  externalGameId: string
  /** From 1 to 5 stars. */
  rating: number
  comment?: string | undefined
  /** The shop or platform on which the player has played the game. */
  playedOn?: string | null | undefined
  createdAt: string
}
