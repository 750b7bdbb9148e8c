import { createEventHook } from '@vueuse/core'
import { exploreReturn } from '../../core/navigation/explore-return.ts'
import type { Rating } from './rating.ts'

/**
 * The player has written, changed or deleted a review of theirs: editors open over every page, and what stands below
 * them may show it, too. Without `rating` it is gone.
 */
export const ownReviewChanged = createEventHook<{ readonly ratingId: string; readonly rating?: Rating }>()
ownReviewChanged.on(() => exploreReturn.noteOwnChange('reviews'))
