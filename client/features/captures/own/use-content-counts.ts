import { ref, watch } from 'vue'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { usePlaylistApi } from '../../../domain/playlists/playlists-api.ts'
import { ownReviewChanged } from '../../../domain/reviews/own-review-changes.ts'
import { useRatingApi } from '../../../domain/reviews/ratings-api.ts'

const orNone = (count: Promise<number>) => count.catch(() => undefined) // logged there

/** How many playlists and reviews the player has. */
export function useContentCounts() {
  const session = useAuthenticationStore()
  const playlists = ref<number>()
  const reviews = ref<number>()
  let newest = 0

  async function refresh() {
    const own = ++newest
    const userId = session.currentUser?.userId
    const counts = userId
      ? await Promise.all([
          orNone(usePlaylistApi().getPlaylistCount({ userId })),
          orNone(useRatingApi().getRatingCountByUserId(userId)),
        ])
      : []
    if (own === newest) [playlists.value, reviews.value] = counts
  }
  watch(() => session.currentUser?.userId, refresh, { immediate: true })
  ownReviewChanged.on(refresh)

  return { playlists, reviews, refresh }
}
