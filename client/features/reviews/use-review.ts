import { ref, shallowRef, watch } from 'vue'
import { browseCommunity } from '../../core/service/browse.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { ownReviewChanged } from '../../domain/reviews/own-review-changes.ts'
import type { Rating, ReviewItem } from '../../domain/reviews/rating.ts'
import { useRatingApi } from '../../domain/reviews/ratings-api.ts'

const MAX_OTHERS = 2

/** The review that a page shows, or why there is none, and what others say about its game. */
export function useReview(slug: string) {
  const { getReviewBySlug } = useRatingApi()
  const session = useAuthenticationStore()
  const review = shallowRef<Rating>()
  const others = shallowRef<readonly ReviewItem[]>([])
  const state = ref<'loading' | 'ok' | 'not-found' | 'error'>('loading')
  /** Only the newest load counts. */
  let newest = 0

  /** Reads it anew, while the page goes on showing what it has. */
  async function refresh() {
    const own = ++newest
    const answer = await getReviewBySlug(slug)
    if (own !== newest || (answer.status === 'error' && state.value === 'ok')) return
    review.value = answer.status === 'ok' ? answer.data : undefined
    state.value = answer.status
    const found = await readOthers(review.value)
    if (own === newest) others.value = found
  }

  function load() {
    state.value = 'loading'
    return refresh()
  }
  // Whoever signs in here may see what only friends see.
  watch(() => session.currentUser?.userId, load, { immediate: true })
  ownReviewChanged.on(({ ratingId }) => {
    if (ratingId === review.value?.ratingId) void refresh()
  })

  return { review, others, state, load }
}

/** One more is asked for than is shown: the review itself may be among them. */
async function readOthers(review: Rating | undefined): Promise<readonly ReviewItem[]> {
  const gameId = review?.externalGame?.externalGameId
  if (!gameId) return []
  const query = { page: 0, size: MAX_OTHERS + 1, sort: 'RECENT', games: [gameId] }
  const answer = await browseCommunity<ReviewItem>('reviews', query)
  if (answer.status !== 'ok') return []
  return answer.data.content.filter(({ rating }) => rating.ratingId !== review.ratingId).slice(0, MAX_OTHERS)
}
