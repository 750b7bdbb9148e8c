/*
 * Lists the feed's categories in a fixed order and gives each its icon name.
 */
import type { FeedCategory } from '../../../../shared/service/feed.ts'

export type { FeedCategory } from '../../../../shared/service/feed.ts'

/** In the order in which they are offered. */
export const FEED_CATEGORIES: readonly FeedCategory[] = [
  'GAME_RECOMMENDATIONS',
  'CLIPS_AND_SNIPS',
  'PRICE_ALERTS',
  'ARTICLES_AND_NEWS',
  'PLAYLISTS_AND_REVIEWS',
]

/**
 * The Record type requires an entry for every category, so a newly added one fails type checking
 * until it has an icon.
 */
export const feedCategoryIcons: Readonly<Record<FeedCategory, string>> = {
  GAME_RECOMMENDATIONS: 'tabler-sparkles',
  CLIPS_AND_SNIPS: 'tabler-movie',
  PRICE_ALERTS: 'tabler-tag',
  ARTICLES_AND_NEWS: 'tabler-article',
  PLAYLISTS_AND_REVIEWS: 'tabler-playlist',
}
