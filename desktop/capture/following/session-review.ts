import type { SessionReview } from '../../../shared/bridge/game-state.ts'

/** The review of the last play session, kept until the page takes it. */
export interface HeldSessionReview {
  offer(review: SessionReview): void
  take(): SessionReview | undefined
  /** A new session makes it out of date. */
  drop(): void
}

export function createHeldSessionReview({ announce }: { announce: () => void }): HeldSessionReview {
  let held: SessionReview | undefined
  const drop = () => {
    held = undefined
  }
  return {
    offer(review) {
      held = review
      announce()
    },
    take() {
      const review = held
      drop()
      return review
    },
    drop,
  }
}
