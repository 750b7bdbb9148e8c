/** One player's opinion of one game. */
export interface Review {
  ratingId: string
  slug: string
  userId: string
  /** The key of the request that made it, behind its player's id. */
  requestKey?: string | undefined
  externalGameId: string
  /** 1 to 5 stars. */
  rating: number
  comment?: string | undefined
  /** The store or platform it was played on. */
  playedOn?: string | null | undefined
  createdAt: string
}
