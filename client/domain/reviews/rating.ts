import type { Rating } from '../../../shared/service/reviews.ts'
import { formatGamePlatforms, gameSourceLabel } from '../games/game-sources.ts'

export type { Rating, ReviewItem } from '../../../shared/service/reviews.ts'

export const MAX_STARS = 5

/** The service finds a review by either. */
export const reviewPath = ({ slug, ratingId }: Pick<Rating, 'slug' | 'ratingId'>) =>
  `/reviews/${encodeURIComponent(slug || ratingId)}`

/** With one decimal, as the player writes it: "4.0" or "4,0". */
export const formatScore = (rating: number, locale: string) =>
  rating.toLocaleString(locale, { minimumFractionDigits: 1, maximumFractionDigits: 1 })

/** A rating's page. */
export const reviewRoute = ({ slug, ratingId }: Pick<Rating, 'slug' | 'ratingId'>) => ({
  name: 'review',
  params: { slug: slug || ratingId },
})

/** The shops of which a rating tells, joined: the one where its writer plays, else all that sell the game. */
export function ratingPlatforms({ playedOn, externalGame }: Pick<Rating, 'playedOn' | 'externalGame'>): string {
  if (playedOn) return gameSourceLabel(playedOn)
  return externalGame ? formatGamePlatforms(externalGame) : ''
}

/** One icon a star, for a rating from 0 to 5 in halves. */
export const starIcons = (rating: number): readonly string[] =>
  Array.from({ length: MAX_STARS }, (_, index) => {
    const missing = index + 1 - rating
    if (missing <= 0) return 'tabler-star-filled'
    return missing <= 0.5 ? 'tabler-star-half-filled' : 'tabler-star'
  })
