import { createPageReturn, type rowHeights, type Snapshot } from '../../core/navigation/page-return.ts'
import type { Post } from '../../domain/posts/post.ts'
import type { KeptFeed } from './use-feed-items.ts'

/** `view` is the tab. */
interface FeedSnapshot extends Snapshot {
  readonly list: KeptFeed
  readonly heights: ReturnType<typeof rowHeights>
  /** What the player had posted since the start. */
  readonly ownPosts: readonly Post[]
}

export const feedReturn = createPageReturn<FeedSnapshot>()
