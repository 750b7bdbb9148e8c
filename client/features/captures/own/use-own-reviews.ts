/*
 * Loads all reviews of the signed-in player and shows them searched and sorted. Changes to own
 * reviews arrive as events and are worked into the loaded list, so it needs no new read after each
 * edit or deletion.
 */
import { computed, ref } from 'vue'
import { readAllPages } from '../../../core/service/all-pages.ts'
import { settled } from '../../../core/service/quiet.ts'
import { useRead } from '../../../core/service/use-read.ts'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { ownReviewChanged } from '../../../domain/reviews/own-review-changes.ts'
import type { Rating } from '../../../domain/reviews/rating.ts'
import { useRatingApi } from '../../../domain/reviews/ratings-api.ts'
import { fitsSearch } from '../../../widgets/options/fits-search.ts'

const idOf = ({ ratingId }: Rating) => ratingId

/**
 * Newest first, and also the order among equal ratings below.
 */
const byTime = (a: Rating, b: Rating) => Date.parse(b.createdAt) - Date.parse(a.createdAt)
const orders = {
  newest: byTime,
  oldest: (a, b) => byTime(b, a),
  highest: (a, b) => b.rating - a.rating || byTime(a, b),
  lowest: (a, b) => a.rating - b.rating || byTime(a, b),
} satisfies Record<string, (a: Rating, b: Rating) => number>

/** The player's own reviews, searched and sorted. */
export function useOwnReviews() {
  const session = useAuthenticationStore()
  const api = useRatingApi()

  const search = ref('')
  const sort = ref<keyof typeof orders>('newest')

  async function readOwn() {
    const { userId } = session.currentUser ?? {}
    // Without a player the list is empty, which isn't an error.
    if (!userId) return []
    return readAllPages((page, size) => api.getRatingsByUserId(userId, { page, size, sort: 'createdAt,desc' }), idOf)
  }
  const all = useRead(() => settled(readOwn()))

  const shown = computed(() => {
    // Looks through the game's name and the comment together; if either is missing, the other is
    // still searched.
    const isWanted = fitsSearch(search.value)
    return (all.data ?? [])
      .filter(({ externalGame, comment }) => isWanted(`${externalGame?.name ?? ''} ${comment ?? ''}`))
      .toSorted(orders[sort.value])
  })
  ownReviewChanged.on(({ ratingId, rating }) => {
    // Without a loaded list there is nothing to edit, so it is loaded instead.
    if (!all.data) return void all.load()
    const others = all.data.filter((each) => idOf(each) !== ratingId)
    // An event without a rating removes the review. Otherwise the new one replaces any with the
    // same id; putting it first is fine, as the shown list is sorted anyway.
    all.put(rating ? [rating, ...others] : others)
  })

  return { all, shown, search, sort }
}
