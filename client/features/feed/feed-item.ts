import type { FeedItem } from '../../../shared/service/feed.ts'

export type { FeedActivity, FeedArticle, FeedItem, FeedStream, RecReason } from '../../../shared/service/feed.ts'

/** An item in its place: the same one may come again further down. */
export interface ListedItem extends FeedItem {
  readonly renderKey: string
  /** With this one the feed starts over from its top. */
  readonly isRestart?: boolean
}
