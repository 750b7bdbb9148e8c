/*
 * Reads a game's reviews in numbered pages of five, in an order the player can choose. `sort` is
 * handed to the list as a filter and read anew for each request, and the first page is requested
 * at once.
 */
import { ref } from 'vue'
import { useNumberedList } from '../../../core/service/numbered-list.ts'
import { readResult } from '../../../core/service/quiet.ts'
import type { Rating } from '../../../domain/reviews/rating.ts'
import { useRatingApi } from '../../../domain/reviews/ratings-api.ts'

const PAGE_SIZE = 5

/**
 * Ratings are often equal, so the date decides among them, with the newest first.
 */
const SORTS = {
  sortNewest: ['createdAt,desc'],
  sortOldest: ['createdAt,asc'],
  sortHighest: ['rating,desc', 'createdAt,desc'],
  sortLowest: ['rating,asc', 'createdAt,desc'],
} as const
type Sort = keyof typeof SORTS
export const reviewSorts = Object.keys(SORTS) as readonly Sort[]

/** The reviews of a game, loaded page by page. */
export function useGameReviews(externalGameId: string) {
  const { getRatingsByExternalGameId, getRatingCountByExternalGameId } = useRatingApi()
  const sort = ref<Sort>('sortNewest')

  async function readPage(page: number, size: number) {
    const [content, totalElements] = await Promise.all([
      getRatingsByExternalGameId(externalGameId, { page, size, sort: SORTS[sort.value] }),
      getRatingCountByExternalGameId(externalGameId),
    ])
    // The service sends the reviews and their number separately, so the pages are counted here: 11
    // reviews make 3 pages, and none make 0.
    return { content, page: { number: page, totalPages: Math.ceil(totalElements / size), totalElements } }
  }
  const list = useNumberedList<Rating>({
    read: (page, size) => readResult(readPage(page, size), 'Error fetching reviews:'),
    size: PAGE_SIZE,
    filters: [sort],
  })
  void list.load()

  return { list, sort }
}
