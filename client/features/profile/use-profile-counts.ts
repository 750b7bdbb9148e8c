/*
 * Requests a player's three totals side by side and offers them as one reactive object. Until an
 * answer arrives, the object holds null for every total, so callers can read its fields without a
 * check.
 */
import { computed } from 'vue'
import { useRead } from '../../core/service/use-read.ts'
import { usePlaylistApi } from '../../domain/playlists/playlists-api.ts'
import { usePostsApi } from '../../domain/posts/posts-api.ts'
import { useRatingApi } from '../../domain/reviews/ratings-api.ts'

const UNKNOWN = { posts: null, ratings: null, playlists: null }
const orUnknown = (count: Promise<number>) => count.catch(() => null) // the error is logged where it happens

/** How many posts and reviews a player has, once that is known. */
export function useProfileCounts(userId: () => string | undefined) {
  const { getPostCountByUser } = usePostsApi()
  const { getRatingCountByUserId } = useRatingApi()
  const { getPlaylistCount } = usePlaylistApi()

  async function readCounts() {
    const id = userId()
    // Without an id, nothing is requested, but the read still ends with data. `areCounted` then
    // becomes true although all totals are null.
    if (!id) return UNKNOWN
    // `Promise.all` rejects as a whole, so `orUnknown` keeps a failed rating or playlist count
    // from discarding the other totals.
    const [posts, ratings, playlists] = await Promise.all([
      getPostCountByUser(id),
      orUnknown(getRatingCountByUserId(id)),
      orUnknown(getPlaylistCount({ userId: id })),
    ])
    return { posts, ratings, playlists }
  }
  const read = useRead(async () => ({ status: 'ok' as const, data: await readCounts() }), { by: userId })
  return { counts: computed(() => read.data ?? UNKNOWN), areCounted: computed(() => read.data !== undefined) }
}
