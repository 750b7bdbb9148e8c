/*
 * Reads how many playlists and reviews the signed-in player has, and reads again when one of their
 * own reviews changes. Both counts come from one read, so refresh renews them together.
 */
import { computed } from 'vue'
import { useRead } from '../../../core/service/use-read.ts'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { usePlaylistApi } from '../../../domain/playlists/playlists-api.ts'
import { ownReviewChanged } from '../../../domain/reviews/own-review-changes.ts'
import { useRatingApi } from '../../../domain/reviews/ratings-api.ts'

/**
 * A failed count becomes undefined, so the other one can still be shown.
 */
const orNone = (count: Promise<number>) => count.catch(() => undefined) // the error is logged where it happens

/** How many playlists and reviews the player has. */
export function useContentCounts() {
  const session = useAuthenticationStore()

  async function readCounts() {
    const { userId } = session.currentUser ?? {}
    // Without a player both counts are undefined, not 0.
    if (!userId) return {}
    // Both requests run at the same time, and orNone keeps one failure from rejecting the pair.
    const [playlists, reviews] = await Promise.all([
      orNone(usePlaylistApi().getPlaylistCount({ userId })),
      orNone(useRatingApi().getRatingCountByUserId(userId)),
    ])
    return { playlists, reviews }
  }
  const counts = useRead(async () => ({ status: 'ok' as const, data: await readCounts() }))
  ownReviewChanged.on(counts.refresh)

  return {
    playlists: computed(() => counts.data?.playlists),
    reviews: computed(() => counts.data?.reviews),
    refresh: counts.refresh,
  }
}
