import { useTimeoutFn } from '@vueuse/core'
import { computed, reactive, ref } from 'vue'
import type { SwipeAction, SwipeCard } from '../../../domain/pathlume/swipe-card.ts'
import type { Verdict } from './use-swipe-drag.ts'

/** Whose cards are swiped: the player's own, or those shared with a friend. */
export interface SwipeHost {
  readonly items: readonly SwipeCard[]
  readonly visibleCards: readonly SwipeCard[]
  readonly isQuotaExhausted: boolean
  readonly swipeCooldown: boolean
  readonly loadStatus: string
  /** Takes the card away at once. */
  recordSwipe(card: SwipeCard, action: SwipeAction): Promise<unknown>
}

const VERDICT_MS = 820
const BADGE_FROM = 0.5

/** What a deck and its buttons know of each other. */
export function useSwipeDeck(host: SwipeHost) {
  /** How far the top card is on its way, from -1 for no to 1 for yes. */
  const progress = ref(0)
  /** What was just said; it stays in view for a moment. */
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
