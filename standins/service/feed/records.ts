export const CATEGORIES = [
  'GAME_RECOMMENDATIONS',
  'CLIPS_AND_SNIPS',
  'PRICE_ALERTS',
  'ARTICLES_AND_NEWS',
  'PLAYLISTS_AND_REVIEWS',
] as const
export type Category = (typeof CATEGORIES)[number]

export interface FeedPreferences {
  userId: string
  categories: readonly Category[]
}

const PICKED_TYPES = ['GAME', 'PLAYLIST', 'REVIEW', 'ARTICLE', 'PRICE_DEAL', 'ACTIVITY', 'STREAM'] as const

/** A recommended item that isn't a post. Its time determines its place among the posts. */
export interface Pick {
  pickId: string
  itemType: (typeof PICKED_TYPES)[number]
  itemId: string
  at: string
}

/** A game that a player doesn't want to see again. */
export interface Dismissal {
  userId: string
  gameId: string
}
