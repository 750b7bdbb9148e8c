import { createPageReturn, type Snapshot } from '../../core/navigation/page-return.ts'
import type { KeptFeed } from './use-feed-items.ts'

/** `view` is the tab. */
interface FeedSnapshot extends Snapshot {
  readonly list: KeptFeed
  /** The rows' heights in pixels, by their keys. Rows that aren't drawn yet get the same room as before. */
  readonly heights: ReadonlyMap<string, number>
  /** The player's newest post at that time. */
  readonly ownPostId: string | undefined
}

export const feedReturn = createPageReturn<FeedSnapshot>()
