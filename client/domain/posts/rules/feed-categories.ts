/** What players may choose to see in their feed, in the order in which it is offered. */
export const FEED_CATEGORIES = [
  'GAME_RECOMMENDATIONS',
  'CLIPS_AND_SNIPS',
  'PRICE_ALERTS',
  'ARTICLES_AND_NEWS',
  'PLAYLISTS_AND_REVIEWS',
] as const
export type FeedCategory = (typeof FEED_CATEGORIES)[number]

export const feedCategoryIcons: Readonly<Record<FeedCategory, string>> = {
  GAME_RECOMMENDATIONS: 'tabler-sparkles',
  CLIPS_AND_SNIPS: 'tabler-movie',
  PRICE_ALERTS: 'tabler-tag',
  ARTICLES_AND_NEWS: 'tabler-article',
  PLAYLISTS_AND_REVIEWS: 'tabler-playlist',
}
