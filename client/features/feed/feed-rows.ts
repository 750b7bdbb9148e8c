import type { ListedItem } from './feed-item.ts'
import { feedDisplayKind, feedItemKey, hiddenArticleKeys } from './feed-rules.ts'

const STARTER_EVERY = 4
const FIRST_MERCH = 10
const MERCH_EVERY = 20

interface ItemRow {
  readonly kind: 'post' | 'band'
  readonly key: string
  readonly item: ListedItem
  readonly position: number
}

/** A row between the feed's items. */
interface ExtraRow {
  readonly kind: 'restart' | 'nudge' | 'creators' | 'merch' | 'merchHidden'
  readonly key: string
  /** The key of the item to which it belongs. */
  readonly after: string
}
export type FeedRow = ItemRow | ExtraRow

interface Extras {
  /** Set while the feed contains few people. Adds rows that help to find some. */
  starter?: { readonly hasCreators: boolean } | undefined
  /**
   * "everywhere" adds the shop at all its places. Otherwise, there is only a notice where the player has just hidden
   * it.
   */
  merch?: 'everywhere' | { readonly hiddenAt: string | null } | undefined
}

/** All rows of the feed, in their order. */
export function feedRows(items: readonly ListedItem[], { starter, merch }: Extras = {}): FeedRow[] {
  const hiddenArticles = hiddenArticleKeys(items)
  let posts = 0

  function* extrasAfter({ renderKey }: ListedItem): Generator<ExtraRow['kind']> {
    const isFourth = posts % STARTER_EVERY === 0
    const isEighth = posts % (2 * STARTER_EVERY) === 0
    if (starter && isFourth) yield starter.hasCreators && isEighth ? 'creators' : 'nudge'
    if (merch === 'everywhere' && posts % MERCH_EVERY === FIRST_MERCH) yield 'merch'
    if (typeof merch === 'object' && merch.hiddenAt === renderKey) yield 'merchHidden'
  }

  return items.flatMap((item, position) => {
    const { renderKey } = item
    const extra = (kind: ExtraRow['kind']) => ({ kind, key: `${renderKey} ${kind}`, after: renderKey })
    const kind = feedDisplayKind(item)
    const isShown = kind && !hiddenArticles.has(feedItemKey(item))
    if (item.post) posts += 1
    return [
      ...(item.isRestart ? [extra('restart')] : []),
      ...(isShown ? [{ kind, key: renderKey, item, position }] : []),
      ...(item.post ? Array.from(extrasAfter(item), extra) : []),
    ]
  })
}
