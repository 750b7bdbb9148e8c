import { createPageReturn } from '../../core/navigation/page-return.ts'
import type { KeptFeed } from './use-feed-items.ts'

interface FeedSnapshot {
  readonly userId: string | undefined
  /** The tab. */
  readonly view: string
  readonly list: KeptFeed
  /** In pixels, by the rows' keys: rows that are not drawn yet take as much room as before. */
  readonly heights: ReadonlyMap<string, number>
  /** The player's newest post then. */
  readonly ownPostId: string | undefined
  removed?: ReadonlySet<string>
  changed?: ReadonlyMap<string, object>
}

export const feedReturn = createPageReturn<FeedSnapshot>()
