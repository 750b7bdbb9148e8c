/** A game as one shop sells it. */
export interface Listing {
  externalGameId: string
  source: string
  /** The shop's own name for it: on Steam, the number of the app. */
  storeId: string | null
  storeLink: string
  free: boolean
  priceInCents: number | null
  priceCurrency: string | null
}

interface Price {
  priceInCents: number
  priceCurrency: string
}

/** What is known of a game, whoever sells it. */
export interface GameFacts {
  name: string
  source: string
  /** Other shops that sell it. */
  alsoOn?: readonly string[]
  /** Other names under which the game is searched. */
  aliases?: readonly string[] | undefined
  steamAppId?: string | undefined
  /** Only the made-up games have one, and not all of them. */
  picture?: string
  /** The picture with the game's name on it, as shops show it. */
  cover?: string
  description?: string
  genres?: readonly string[]
  developer?: string
  /** What its store asks for it; nothing for a free game. */
  priceInCents?: number
  /** Other shops that ask something else for it. */
  otherPrices?: Readonly<Record<string, Price>>
  /** How players rate it, of 100. */
  score?: number
  tags?: readonly string[]
  themes?: readonly string[]
  releasedOn?: string
  /** A film of its own, for the trailer. */
  trailer?: string
}

export interface Game extends Omit<GameFacts, 'priceInCents'>, Listing {
  hashtag: string
  aliases: readonly string[]
  /** The game in each shop that sells it, this one included. */
  listings: readonly Listing[]
}

/** What players made inside a game of its own platform. */
export interface Experience {
  ugcExperienceId: string
  platformExperienceId: string
  name: string
}
