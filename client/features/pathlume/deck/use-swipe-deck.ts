import { useTimeoutFn } from '@vueuse/core'
import { computed, reactive, ref } from 'vue'
import type { SwipeAction, SwipeCard } from '../../../domain/pathlume/swipe-card.ts'
import type { Verdict } from './use-swipe-drag.ts'

/** The deck whose cards are answered: the player's own, or one shared with a friend. */
export interface SwipeHost {
  readonly items: readonly SwipeCard[]
  readonly visibleCards: readonly SwipeCard[]
  readonly isQuotaExhausted: boolean
  readonly swipeCooldown: boolean
  readonly loadStatus: string
  /** Removes the card at once, before the service has answered. */
  recordSwipe(card: SwipeCard, action: SwipeAction): Promise<unknown>
}

const VERDICT_MS = 820
const BADGE_FROM = 0.5

/** The state that a deck and its buttons share. */
export function useSwipeDeck(host: SwipeHost) {
  /** How far the top card has been moved, from -1 for no to 1 for yes. */
  const progress = ref(0)
  /** The last answer, which is shown for a moment. */
  const said = ref<Verdict>()
  const forget = useTimeoutFn(() => (said.value = undefined), VERDICT_MS, { immediate: false })
  const leaning = () => (progress.value >= BADGE_FROM ? 'like' : progress.value <= -BADGE_FROM ? 'dislike' : undefined)
  const top = computed(() => host.visibleCards[0])
  const canAct = computed(() => !host.isQuotaExhausted && !host.swipeCooldown && top.value !== undefined)

  return reactive({
    cards: computed(() => host.visibleCards),
    top,
    canAct,
    progress,
    said,
    badge: computed(() => said.value ?? leaning()),
    choose(verdict: Verdict) {
      if (!canAct.value || !top.value) return
      said.value = verdict
      forget.start()
      void host.recordSwipe(top.value, verdict === 'like' ? 'LIKE' : 'DISLIKE')
    },
  })
}

export type SwipeDeckState = ReturnType<typeof useSwipeDeck>
