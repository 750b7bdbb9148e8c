/*
 * Builds the feed of a viewer from posts and recommended picks, and cuts it into pages. Posts and
 * picks become entries with a time and a key, which is all that sorting and paging need.
 * Preferences and dismissed games are stored in tables of their own and are applied anew on each
 * request. A page's cursor holds the time and key of its last entry, so the next request can
 * continue in a freshly built list.
 */
import type { Store } from '../data/store.ts'
import { Refusal } from '../http/refusal.ts'
import type { Follows } from '../people/follows.ts'
import type { Player, Viewer } from '../people/records.ts'
import type { Posts } from '../posts/posts.ts'
import type { Post } from '../posts/records.ts'
import { CATEGORIES, type Category, type Dismissal, type FeedPreferences, type Pick } from './records.ts'
import { samplePicks, samplePreferences } from './samples.ts'

/**
 * Checking whether post is set tells the two kinds apart. The key starts with the kind of item, so
 * a post and a pick with equal ids stay distinct.
 */
export type Entry = { key: string; at: string } & (
  | { post: Post; repostedBy?: string | undefined }
  | { pick: Pick; post?: undefined }
)

/**
 * Kinds without a category here, ACTIVITY and STREAM, are shown whatever the player has chosen.
 */
const categoryOf: Readonly<Partial<Record<Pick['itemType'], Category>>> = {
  GAME: 'GAME_RECOMMENDATIONS',
  PLAYLIST: 'PLAYLISTS_AND_REVIEWS',
  REVIEW: 'PLAYLISTS_AND_REVIEWS',
  ARTICLE: 'ARTICLES_AND_NEWS',
  PRICE_DEAL: 'PRICE_ALERTS',
}

interface FeedOptions {
  store: Store
  posts: Posts
  follows: Follows
}

/** The entries of each player's feed: newest first, and again from the top after the last one. */
export function createFeed({ store, posts, follows }: FeedOptions) {
  const picks = store.table<Pick>('feed-picks', ({ pickId }) => pickId, samplePicks)
  const preferences = store.table<FeedPreferences>('feed-preferences', ({ userId }) => userId, samplePreferences)
  const dismissals = store.table<Dismissal>('game-dismissals', ({ userId, gameId }) => `${userId} ${gameId}`)

  /** A post that was reposted by friends has the time and the name of the latest repost. */
  function postEntry(post: Post, viewer: Viewer): Entry {
    // The key depends only on the post, not on who reposted it, so a post appears once however
    // many friends repost it.
    const key = `CONNECTION_POST:${post.postId}`
    const reposts = Object.entries(post.reposts)
      .filter(([userId]) => userId !== post.authorId && follows.isFollowing(viewer, userId))
      .toSorted(([, a], [, b]) => b.localeCompare(a))
    // For a followed author the list is empty, so the post keeps its own time and names nobody.
    // Otherwise the newest repost by a followed player supplies both: reposts at 10:00 and 12:00
    // place the post at 12:00. Without such a repost, the time is again that of the post.
    const [repostedBy, at = post.createdAt] = follows.isFollowing(viewer, post.authorId) ? [] : (reposts[0] ?? [])
    return { key, at, post, repostedBy }
  }

  // Guests and players who haven't chosen yet get all categories.
  const wantedBy = (viewer: Viewer) => preferences.get(viewer?.userId ?? '')?.categories ?? CATEGORIES

  const postsFor = (viewer: Viewer) => posts.offeredTo(viewer).map((post) => postEntry(post, viewer))

  function picksFor(viewer: Viewer): Entry[] {
    const wanted = wantedBy(viewer)
    return picks
      .filter(({ itemType, itemId }) => {
        const category = categoryOf[itemType]
        // Guests have no preferences or dismissals to apply, so price deals are the only kind left
        // out for them.
        if (!viewer) return itemType !== 'PRICE_DEAL'
        if (itemType === 'GAME' && dismissals.get(`${viewer.userId} ${itemId}`)) return false
        return !category || wanted.includes(category)
      })
      .map((pick) => ({ key: `${pick.itemType}:${pick.pickId}`, at: pick.at, pick }))
  }

  // The viewer's own posts don't count here unless isFollowing says so or a friend has reposted
  // them.
  const isOfNetwork = (viewer: Viewer, entry: Entry) =>
    entry.post !== undefined && (entry.repostedBy !== undefined || follows.isFollowing(viewer, entry.post.authorId))

  return {
    /** Newest first. */
    entriesFor(viewer: Viewer, { onlyFollowed }: { onlyFollowed: boolean }): Entry[] {
      if (onlyFollowed) {
        return postsFor(viewer)
          .filter((entry) => isOfNetwork(viewer, entry))
          .toSorted(byTime)
      }
      // This category has no entry in categoryOf, because it decides about posts and not about
      // picks.
      const isWithPosts = wantedBy(viewer).includes('CLIPS_AND_SNIPS')
      return [...(isWithPosts ? postsFor(viewer) : []), ...picksFor(viewer)].toSorted(byTime)
    },

    hasPreferences: (player: Player) => preferences.get(player.userId) !== undefined,
    savePreferences: ({ userId }: Player, categories: readonly Category[]) => preferences.put({ userId, categories }),
    forgetPreferences: () => void preferences.remove(() => true),
    dismissGame: ({ userId }: Player, gameId: string) => void dismissals.put({ userId, gameId }),
    // Removes everything that the feed's own tables hold about this player. The picks are shared
    // by all players and stay.
    forget({ userId }: Player) {
      preferences.remove((row) => row.userId === userId)
      dismissals.remove((row) => row.userId === userId)
    },
  }
}

type Place = { at: string; key: string }

/**
 * Times are compared as text, so they must all have the same ISO format. The key decides between
 * equal times; without it, entries of the same moment could be skipped or repeated at the border
 * of two pages.
 */
const byTime = (a: Place, b: Place) => b.at.localeCompare(a.at) || a.key.localeCompare(b.key)

/** Where a page ended: how often the list has started again, and the last item, unless a new round begins. */
interface Cursor {
  round: number
  last?: Place | undefined
}

/**
 * The cursor is a point in time instead of an index. So readers neither miss nor repeat an item when others post or
 * delete something meanwhile.
 */
const writeCursor = ({ round, last }: Cursor) => [round, ...(last ? [last.at, last.key] : [])].join('~')

/**
 * No cursor means round 0 from the top. "1" is the start of the second round, and "0~<time>~<key>"
 * continues behind that entry. A time without a key is refused, as is a round that isn't one to
 * six digits.
 */
function readCursor(text: string | null): Cursor {
  const [round = '', at, key] = (text ?? '0').split('~')
  if (!/^\d{1,6}$/.test(round) || (at && !key)) throw new Refusal(400, 'BAD_CURSOR', 'This is no place in the feed')
  return { round: Number(round), last: at && key ? { at, key } : undefined }
}

interface PageOptions {
  limit: number
  cursor: string | null
  /** After the last item, the list starts again. */
  startsOver: boolean
}

/**
 * Expects entries that are already sorted by byTime, and a limit of at least 1.
 */
export function pageOfEntries(entries: readonly Entry[], { limit, cursor, startsOver }: PageOptions) {
  const { round, last } = readCursor(cursor)
  // Compares positions instead of looking for the last entry, so paging goes on even if that entry
  // has been deleted since.
  const rest = last ? entries.filter((entry) => byTime(last, entry) < 0) : entries
  const shown = rest.slice(0, limit)
  const end = shown.at(-1)
  const goesOn = rest.length > limit && end
  // With 5 entries and a limit of 2, the pages hold 2, 2 and 1. The third one has nothing behind
  // it, so its cursor is "1" if the list starts over, and null if not. An empty list gets no new
  // round, as readers would ask for it endlessly.
  const next = goesOn ? { round, last: end } : startsOver && entries.length > 0 ? { round: round + 1 } : undefined
  return { shown, nextCursor: next ? writeCursor(next) : null, restarted: round > 0 && !last && shown.length > 0 }
}
