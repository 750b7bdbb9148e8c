/** A game's entry in one shop. */
export interface Listing {
  externalGameId: string
  source: string
  /** The game's id in the shop: on Steam, the number of the app. */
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

/** What is known about a game, whatever shop sells it. */
export interface GameFacts {
  name: string
  source: string
  /** Other shops that sell the game. */
  alsoOn?: readonly string[]
  /** Other names by which searches find the game. */
  aliases?: readonly string[] | undefined
  steamAppId?: string | undefined
  /** Only some of the made-up games have one. */
  picture?: string
  /** The picture that shops show, with the game's name on it. */
  cover?: string
  description?: string
  genres?: readonly string[]
  developer?: string
  /** The price in the game's main shop; undefined for a free game. */
  priceInCents?: number
  /** Prices that other shops ask. */
  otherPrices?: Readonly<Record<string, Price>>
  /** The players' rating, from 0 to 100. */
  score?: number
  tags?: readonly string[]
  themes?: readonly string[]
  releasedOn?: string
  /** The file of the game's trailer. */
  trailer?: string
}

export interface Game extends Omit<GameFacts, 'priceInCents'>, Listing {
  hashtag: string
  aliases: readonly string[]
  /** The entries in all shops that sell the game, including this one. */
  listings: readonly Listing[]
}

/** Something that players have made inside a game, such as a world in Roblox. */
export interface Experience {
  ugcExperienceId: string
  platformExperienceId: string
  name: string
}
