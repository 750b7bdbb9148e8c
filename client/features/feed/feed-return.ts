import { createPageReturn, type Snapshot } from '../../core/navigation/page-return.ts'
import type { KeptFeed } from './use-feed-items.ts'

/** Its view is the tab. */
interface FeedSnapshot extends Snapshot {
  readonly list: KeptFeed
  /** In pixels, by the rows' keys: rows that are not drawn yet take as much room as before. */
  readonly heights: ReadonlyMap<string, number>
  /** The player's newest post then. */
  readonly ownPostId: string | undefined
}

export const feedReturn = createPageReturn<FeedSnapshot>()
