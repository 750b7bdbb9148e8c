/** A game as one shop sells it. */
export interface GameListing {
  readonly externalGameId: string
  /** The shop, such as "STEAM", or "STANDALONE" for a game that none sells. */
  readonly source: string
  /** The shop's own name for it: on Steam, the number of the app. */
  readonly storeId?: string | null
  readonly storeLink?: string | null
  readonly free?: boolean
  readonly priceInCents?: number | null
  readonly priceCurrency?: string | null
}

/** A game of the service's catalogue. The service always names it; what else it tells depends on who asks. */
export interface Game extends Partial<GameListing> {
  readonly externalGameId: string
  readonly name: string
  /** Wide, as its shop shows it. */
  readonly storeImageUrl?: string | null
  /** Someone has checked that picture: it may be shown large. */
  readonly imageValidated?: boolean
  /** Square. */
  readonly iconUrl?: string | null
  /** The game in each shop that sells it. */
  readonly platforms?: readonly GameListing[]
  /** It has a page of its own. */
  readonly pathlumeEligible?: boolean
  readonly description?: string | null
  readonly trailerVideoUrl?: string | null
  readonly trailerSource?: string | null
  /** From 0 to 100. */
  readonly aggregatedRating?: number | null
  /** These three are words between commas. */
  readonly kestovaTags?: string | null
  readonly themes?: string | null
  readonly genres?: string | null
  readonly developer?: string | null
  readonly publisher?: string | null
  readonly releaseDate?: string | null
}

export interface GameCalls {}
