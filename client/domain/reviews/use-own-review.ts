/*
 * Looks up the signed-in player's review of one game and offers it as a computed value, null while
 * there is none. It is read again after a review was created, changed or deleted.
 */
import { computed } from 'vue'
import { useRead } from '../../core/service/use-read.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { ownReviewChanged } from './own-review-changes.ts'
import { useRatingApi } from './ratings-api.ts'

/** What the player thinks of a game, once they have said so. */
export function useOwnReview(gameId: () => string) {
  const { getCurrentUserRatingForExternalGame } = useRatingApi()
  const session = useAuthenticationStore()
  // A guest or an empty game id gets null without a request.
  const findOwn = async () =>
    session.isAuthenticated && gameId() ? getCurrentUserRatingForExternalGame(gameId()) : null
  const own = useRead(async () => ({ status: 'ok' as const, data: await findOwn() }), { by: gameId })
  // The event doesn't say which game it concerns here, so a change to another game's review
  // refreshes this one too.
  ownReviewChanged.on(own.refresh)

  return { ownReview: computed(() => own.data ?? null) }
}
