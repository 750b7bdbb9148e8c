import { ref, watch } from 'vue'
import { usePlaylistApi } from '../../domain/playlists/playlists-api.ts'
import { usePostsApi } from '../../domain/posts/posts-api.ts'
import { useRatingApi } from '../../domain/reviews/ratings-api.ts'

const UNKNOWN = { posts: null, ratings: null, playlists: null }
const orUnknown = (count: Promise<number>) => count.catch(() => null) // logged there

/** How much a player has made, once that is known. */
export function useProfileCounts(userId: () => string | undefined) {
  const { getPostCountByUser } = usePostsApi()
  const { getRatingCountByUserId } = useRatingApi()
  const { getPlaylistCount } = usePlaylistApi()
  const counts = ref<Readonly<Record<keyof typeof UNKNOWN, number | null>>>(UNKNOWN)

  watch(
    userId,
    async (id) => {
      counts.value = UNKNOWN
      if (!id) return
      const [posts, ratings, playlists] = await Promise.all([
        getPostCountByUser(id),
        orUnknown(getRatingCountByUserId(id)),
        orUnknown(getPlaylistCount({ userId: id })),
      ])
      if (id === userId()) counts.value = { posts, ratings, playlists }
    },
    { immediate: true },
  )
  return counts
}
