/** All that the service tells of a game. A game that is known from a review alone has most of it empty. */
export interface GameDetails {
  readonly externalGameId: string
  readonly name: string
  readonly source: string
  readonly storeLink: string
  readonly storeImageUrl: string | null
  readonly description: string | null
  readonly free?: boolean
  readonly priceInCents?: number | null
  readonly priceCurrency?: string | null
  readonly trailerVideoUrl: string | null
  readonly trailerSource: string | null
  /** From 0 to 100. */
  readonly aggregatedRating: number | null
  /** These three are words between commas. */
  readonly kestovaTags: string | null
  readonly themes: string | null
  readonly genres: string | null
  readonly developer: string | null
  readonly publisher: string | null
  readonly releaseDate: string | null
  readonly platforms: readonly { readonly externalGameId: string; readonly source: string }[]
  /** The game has a page of its own. */
  readonly pathlumeEligible: boolean
}
