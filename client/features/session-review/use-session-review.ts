import { shallowReadonly, shallowRef } from 'vue'
import type { SessionReview } from '../../../shared/bridge/game-state.ts'
import { getBridge } from '../../core/build.ts'

const review = shallowRef<SessionReview>()

/** The play session that has just ended, with its clips. */
export const useSessionReview = () => ({
  review: shallowReadonly(review),
  /** The host returns each session only once. */
  async take() {
    const taken = await getBridge()
      ?.takeSessionReview()
      .catch(() => undefined)
    if (taken) review.value = taken
  },
  close() {
    review.value = undefined
  },
})
