import type { FeedItem } from '../../../shared/service/feed.ts'

export type { FeedActivity, FeedArticle, FeedItem, FeedStream, RecReason } from '../../../shared/service/feed.ts'

/** An item at its position in the feed. The same item may appear again further down. */
export interface ListedItem extends FeedItem {
  readonly renderKey: string
  /** From here on, the feed starts again from the top. */
  readonly isRestart?: boolean
}
