import { useIntervalFn, useTimeoutFn } from '@vueuse/core'
import { computed, ref, shallowRef, watch } from 'vue'
import type { CoopSwipeReceipt } from '../../../shared/service/pathlume.ts'
import type { SwipeAnswer } from './pathlume-api.ts'
import { cardId, type SwipeCard, type SwipeQuota, type SwipeResult } from './swipe-card.ts'

const COOLDOWN_MS = 1100
const SHOWN_CARDS = 3
/** What a day allows, until the service has told. */
const USUAL_DAILY_LIMIT = 20
const UNKNOWN: SwipeQuota = { used: 0, remaining: USUAL_DAILY_LIMIT, resetsAt: '' }
const CLOCK_MS = 1000
const RENEWAL_RETRY_MS = 30_000

/**
 * The cards of one deck and the day's count. A swipe counts at once, and a failed one gives back its own card and its own
 * count, whatever came in between. `renew` is asked for new cards once a day that was used up is over.
 */
export function createSwipeDeck(renew: () => unknown) {
  const items = shallowRef<readonly SwipeCard[]>([])
  const dailyLimit = ref(USUAL_DAILY_LIMIT)
  /** Swipes of this visit, and how many of them the service's last count includes. */
  const swipes = ref(0)
  const counted = shallowRef({ quota: UNKNOWN, swipes: 0 })
  const quota = computed((): SwipeQuota => {
    const since = swipes.value - counted.value.swipes
    const { used, remaining, resetsAt } = counted.value.quota
    return { used: Math.max(0, used + since), remaining: Math.max(0, remaining - since), resetsAt }
  })
  const isQuotaExhausted = computed(() => quota.value.remaining <= 0)
  /** Swipes that the service has yet to answer. */
  const unanswered = ref(0)

  /** Cards that were swiped. Answers to earlier requests may still contain them. */
  let swiped = new Set<string>()
  /** Cards that were removed. A failed swipe must not bring them back. */
  let dropped = new Set<string>()

  const swipeCooldown = ref(false)
  const cooldown = useTimeoutFn(() => (swipeCooldown.value = false), COOLDOWN_MS, { immediate: false })
  function rest() {
    swipeCooldown.value = true
    cooldown.start()
  }

  // Compares with the clock, as timers stop while the computer sleeps.
  let nextTry = 0
  const clock = useIntervalFn(
    () => {
      const isOver = Date.now() >= Math.max(Date.parse(quota.value.resetsAt), nextTry)
      if (!isOver) return
      nextTry = Date.now() + RENEWAL_RETRY_MS
      renew()
    },
    CLOCK_MS,
    // Checks at once when the limit seems to be used up: after a night's sleep, a new day may have begun.
    { immediate: false, immediateCallback: true },
  )
  watch(isQuotaExhausted, (isExhausted) => (isExhausted ? clock.resume() : clock.pause()))

  /** A card without a game could never be answered. */
  const isNew = (card: SwipeCard) => cardId(card) !== '' && !swiped.has(cardId(card)) && !dropped.has(cardId(card))

  function remove(id: string) {
    items.value = items.value.filter((card) => cardId(card) !== id)
  }

  function giveBack(card: SwipeCard, place: number) {
    const id = cardId(card)
    swiped.delete(id)
    if (dropped.has(id) || items.value.some((each) => cardId(each) === id)) return
    items.value = items.value.toSpliced(place < 0 ? items.value.length : place, 0, card)
  }

  return {
    items,
    quota,
    dailyLimit,
    isQuotaExhausted,
    swipeCooldown,
    /** There may be more cards, or this one again. */
    isLastUnanswered: computed(() => items.value.length === 0 && unanswered.value > 0),
    visibleCards: computed(() => items.value.slice(0, SHOWN_CARDS)),

    replace(cards: readonly SwipeCard[]) {
      items.value = cards.filter(isNew)
    },
    add(cards: readonly SwipeCard[]) {
      const known = new Set(items.value.map(cardId))
      items.value = [...items.value, ...cards.filter((card) => !known.has(cardId(card)) && isNew(card))]
    },
    /** Call it when asking the service: the count that it answers knows nothing of later swipes. */
    startCount() {
      const before = swipes.value
      return (next: SwipeQuota = UNKNOWN) => {
        counted.value = { quota: next, swipes: before }
        dailyLimit.value = next.used + next.remaining
      }
    },
    /** Somebody else has turned it down. An answer that was on its way is not meant for the next card. */
    drop(id: string) {
      if (items.value[0] && cardId(items.value[0]) === id) rest()
      dropped.add(id)
      remove(id)
    },

    /** Takes the card away at once and lets `send` tell the service; `onDone` hears its answer. */
    async swipe<Receipt extends CoopSwipeReceipt | undefined>(
      card: SwipeCard,
      send: () => Promise<SwipeAnswer<Receipt>>,
      onDone: (receipt: Receipt) => void,
    ): Promise<SwipeResult> {
      const id = cardId(card)
      if (swipeCooldown.value) return { ok: false, reason: 'rate_limited' }
      if (!id) return { ok: false, reason: 'error' }
      rest()
      const place = items.value.findIndex((each) => cardId(each) === id)
      const visit = swiped
      swiped.add(id)
      remove(id)
      swipes.value++
      unanswered.value++

      const answer = await send()
      if (visit !== swiped) return { ok: false, reason: 'error' } // another player's deck, or another friend's
      unanswered.value--
      if (answer.status === 'ok') {
        if (answer.data?.duplicate) swipes.value--
        onDone(answer.data)
        return { ok: true }
      }
      swipes.value--
      if (answer.status === 'quota_exceeded') {
        // The others were swiped on another device.
        const used = Math.max(0, dailyLimit.value - answer.data.remaining)
        counted.value = { quota: { ...quota.value, ...answer.data, used }, swipes: swipes.value }
        swiped.delete(id) // another day may bring it again
        return { ok: false, reason: 'quota' }
      }
      giveBack(card, place)
      return { ok: false, reason: answer.status === 'rate_limited' ? 'rate_limited' : 'error' }
    },

    reset() {
      cooldown.stop()
      swipeCooldown.value = false
      items.value = []
      swiped = new Set()
      dropped = new Set()
      swipes.value = unanswered.value = 0
      counted.value = { quota: UNKNOWN, swipes: 0 }
      dailyLimit.value = USUAL_DAILY_LIMIT
      nextTry = 0
    },
  }
}
