export interface Game {
  externalGameId: string
  name: string
  source: string
  hashtag: string
  /** Other names under which the game is searched. */
  aliases: readonly string[]
  steamAppId?: string
  /** Only the made-up games have one. */
  picture?: string
  description?: string
  genres?: readonly string[]
  developer?: string
  /** What its store asks for it; nothing for a free game. */
  priceInCents?: number
  /** How players rate it, of 100. */
  score?: number
  tags?: readonly string[]
  themes?: readonly string[]
  releasedOn?: string
  /** A film of its own, for the trailer. */
  trailer?: string
}

/** What players made inside a game of its own platform. */
export interface Experience {
  ugcExperienceId: string
  platformExperienceId: string
  name: string
}
