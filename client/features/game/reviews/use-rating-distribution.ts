import { computed } from 'vue'
import { settled } from '../../../core/service/quiet.ts'
import { useRead } from '../../../core/service/use-read.ts'
import { useRatingApi } from '../../../domain/reviews/ratings-api.ts'

const STARS = [5, 4, 3, 2, 1] as const

const sum = (numbers: readonly number[]) => numbers.reduce((total, number) => total + number, 0)

/** How many players have given each number of stars, and their average. */
export function useRatingDistribution(externalGameId: string) {
  const { getRatingDistributionByExternalGameId } = useRatingApi()
  const distribution = useRead(() => settled(getRatingDistributionByExternalGameId(externalGameId)))

  const rows = computed(() => STARS.map((stars) => ({ stars, count: distribution.data?.[stars] ?? 0 })))
  const total = computed(() => sum(rows.value.map(({ count }) => count)))

  return {
    distribution,
    total,
    /** Undefined if nobody has rated the game. */
    average: computed(() =>
      total.value > 0 ? sum(rows.value.map(({ stars, count }) => stars * count)) / total.value : undefined,
    ),
    /** The shares in percent of all reviews, whose number may be higher than what was counted here. */
    sharesOf(reviewCount: number) {
      const all = Math.max(reviewCount, total.value)
      return rows.value.map(({ stars, count }) => ({ stars, percent: all > 0 ? Math.round((count / all) * 100) : 0 }))
    },
  }
}
