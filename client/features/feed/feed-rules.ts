import { reactive } from 'vue'
import type { Post } from '../../domain/posts/post.ts'
import type { FeedItem, ListedItem } from './feed-item.ts'

const isText = (value: unknown) => typeof value === 'string' && value !== ''

export const feedItemKey = ({ itemType, itemId }: FeedItem) => `${itemType}:${itemId}`

/** Whether the item is a win reported by a game, without a clip. Such wins have their own card. */
export function isWinCardItem({ post }: FeedItem): boolean {
  if (post?.postType !== 'GAME_EVENT' || !post.gameEvent?.externalGameId) return false
  return post.media.every(({ source }) => source === 'GENERATED_WIN_CARD')
}

const hasContent = new Map<string, (item: FeedItem) => boolean>([
  ['CONNECTION_POST', ({ post }) => Boolean(post)],
  ['PLAYLIST', ({ playlist }) => Boolean(playlist)],
  ['REVIEW', ({ review }) => Boolean(review)],
  ['ARTICLE', ({ article }) => Boolean(article)],
  ['GAME', ({ externalGame }) => Boolean(externalGame)],
  ['ACTIVITY', ({ activity }) => Boolean(activity)],
  ['STREAM', ({ stream }) => Boolean(stream)],
  ['PRICE_DEAL', ({ reasonDetail }) => isText(reasonDetail?.['gameTitle'])],
])

/** How an item is drawn. Undefined for items without content, and for kinds that this client doesn't know. */
export function feedDisplayKind(item: FeedItem): 'post' | 'band' | undefined {
  if (!hasContent.get(item.itemType)?.(item)) return undefined
  return item.itemType === 'CONNECTION_POST' && !isWinCardItem(item) ? 'post' : 'band'
}

/**
 * Prepares new items for the list that they are added to. Each gets its own key, and all copies of a post share one
 * record.
 */
export function normaliseFeedItems(page: readonly FeedItem[], listed: readonly ListedItem[] = []): ListedItem[] {
  const taken = new Set(listed.map(({ renderKey }) => renderKey))
  const posts = new Map(listed.flatMap(({ post }) => (post ? [[post.postId, post]] : [])))

  function keyFor(item: FeedItem) {
    const first = feedItemKey(item)
    let key = first
    for (let copy = 1; taken.has(key); copy += 1) key = `${first}#${copy}`
    taken.add(key)
    return key
  }

  function sharedPost(post: Post) {
    const shared = posts.get(post.postId) ?? reactive(post)
    posts.set(post.postId, shared)
    return shared
  }

  return page.map((item) => ({
    ...item,
    ...(item.post && { post: sharedPost(item.post) }),
    ...(item.playlist && { playlist: reactive(item.playlist) }),
    ...(item.review && { review: reactive(item.review) }),
    renderKey: keyFor(item),
  }))
}

/** The items without the removed ones. If a removed one marked the restart of the feed, the next one gets that mark. */
export function withoutItems(items: readonly ListedItem[], isGone: (item: ListedItem) => boolean): ListedItem[] {
  let isRestart = false
  return items.flatMap((item) => {
    isRestart ||= item.isRestart === true
    if (isGone(item)) return []
    const kept = isRestart && !item.isRestart ? { ...item, isRestart } : item
    isRestart = false
    return kept
  })
}

/** The keys of articles that follow another article directly. They aren't shown. */
export function hiddenArticleKeys(items: readonly FeedItem[]): ReadonlySet<string> {
  const hidden = new Set<string>()
  let isAfterArticle = false
  for (const item of items) {
    if (!feedDisplayKind(item)) continue
    const isArticle = item.itemType === 'ARTICLE'
    if (isArticle && isAfterArticle) hidden.add(feedItemKey(item))
    isAfterArticle = isArticle
  }
  return hidden
}

/** The ids of the players whom an item shows. An article shows the blog, not its author. */
export function feedItemUserIds({ itemType, authorId, ...item }: FeedItem): string[] {
  const ids = [
    itemType === 'ARTICLE' ? undefined : authorId,
    item.post?.author.userId,
    item.repostedBy?.userId,
    item.review?.rating.user.userId,
    item.playlist?.user.userId,
    item.stream?.streamer.userId,
  ]
  return ids.flatMap((id) => id || [])
}
