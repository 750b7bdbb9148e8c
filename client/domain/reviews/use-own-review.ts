import { shallowRef, watch } from 'vue'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { ownReviewChanged } from './own-review-changes.ts'
import type { Rating } from './rating.ts'
import { useRatingApi } from './ratings-api.ts'

/** What the player thinks of a game, once they have said so. */
export function useOwnReview(gameId: () => string) {
  const { getCurrentUserRatingForExternalGame } = useRatingApi()
  const session = useAuthenticationStore()
  const ownReview = shallowRef<Rating | null>(null)

  async function find() {
    const asked = gameId()
    if (!session.isAuthenticated || !asked) return
    const found = await getCurrentUserRatingForExternalGame(asked)
    if (asked === gameId()) ownReview.value = found
  }
  watch(
    () => [gameId(), session.isAuthenticated],
    () => {
      ownReview.value = null
      void find()
    },
    { immediate: true },
  )
  ownReviewChanged.on(find)

  return { ownReview }
}
