import { createPageReturn, type Snapshot } from '../../core/navigation/page-return.ts'
import type { Post } from '../../domain/posts/post.ts'
import type { KeptFeed } from './use-feed-items.ts'

/** `view` is the tab. */
interface FeedSnapshot extends Snapshot {
  readonly list: KeptFeed
  /** The rows' heights in pixels, by their keys. Rows that aren't drawn yet get the same room as before. */
  readonly heights: ReadonlyMap<string, number>
  /** What the player had posted since the start. */
  readonly ownPosts: readonly Post[]
}

export const feedReturn = createPageReturn<FeedSnapshot>()
