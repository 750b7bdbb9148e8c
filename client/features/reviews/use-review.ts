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

  async function load() {
    const own = ++newest
    state.value = 'loading'
    const answer = await getReviewBySlug(slug)
    if (own !== newest) return
    review.value = answer.status === 'ok' ? answer.data : undefined
    others.value = []
    state.value = answer.status
    const found = await readOthers(review.value)
    if (own === newest) others.value = found
  }
  // Whoever signs in here may see what only friends see.
  watch(() => session.currentUser?.userId, load, { immediate: true })
  ownReviewChanged.on(({ ratingId }) => {
    if (ratingId === review.value?.ratingId) void load()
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
