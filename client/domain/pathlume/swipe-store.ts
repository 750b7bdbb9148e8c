/*
 * Keeps one player supplied with recommended games: `init` loads them, a pool that is still being
 * built is polled, and swipes that leave few cards fetch more. Requests for cards go through
 * `ask`, and answers that count go through `take`, which feeds the deck and the pool's state.
 * `load` and `reset` raise `generation`, and an answer that returns under an older number is
 * dropped. The deck holds the cards, the quota and the cooldown; a like also goes on to the taste.
 */
import { useTimeoutFn } from '@vueuse/core'
import { defineStore } from 'pinia'
import { computed, onScopeDispose, ref } from 'vue'
import { onSessionEnd } from '../../core/session/teardown.ts'
import { onStreamEvent } from '../notifications/index.ts'
import { useSwipeApi, type PoolStatus, type Recommendations } from './pathlume-api.ts'
import { cardId, type SwipeAction, type SwipeCard, type SwipeResult } from './swipe-card.ts'
import { createSwipeDeck } from './swipe-deck.ts'
import { createTaste } from './taste.ts'

const POLL_MS = 2500
const MOST_POLLS = 90
const REFILL_AT = 5

/** Extra swipes a day for each achievement. */
export const SWIPES_PER_ACHIEVEMENT = 3

/** The games that the service picked for one player. It takes a while to pick them at first, and is asked until it has. */
export const useSwipeRecommendationStore = defineStore('pathlume-swipe-store', () => {
  const api = useSwipeApi()
  const userId = ref<string | null>(null)
  // `deck` has what the store hands on. The rest is only used here, or not at all.
  const { add, replace, startCount, swipe, drop: _unused, ...deck } = createSwipeDeck(() => void load({ force: true }))
  const { addLike, ...taste } = createTaste(() => userId.value)

  const poolStatus = ref<PoolStatus>('NONE')
  const poolSource = ref('NONE')
  const recommendationsPending = ref(false)
  const estimatedReadyAt = ref<string | null>(null)
  const loadStatus = ref<'idle' | 'loading' | 'polling' | 'ready' | 'error'>('idle')
  const unauthorized = ref(false)
  const error = ref(false)
  const isRefilling = ref(false)

  /** Each load makes older answers worthless. */
  let generation = 0
  let polls = 0
  const nextPoll = useTimeoutFn(() => void poll(), POLL_MS, { immediate: false })

  async function ask(player: string) {
    // Must run before the request goes out, so that swipes made meanwhile still count. With one
    // swipe while waiting, an answer of 10 remaining shows as 9.
    const count = startCount()
    const answer = await api.getSwipeRecommendations(player)
    return { answer, count }
  }

  function take(answer: Recommendations, count: ReturnType<typeof startCount>) {
    // Has to be worked out before `poolStatus` is overwritten below. The first READY answer
    // replaces the cards of an unfinished pool; later ones are appended, so the card on top stays.
    const isFresh = poolStatus.value !== 'READY' && answer.poolStatus === 'READY'
    if (isFresh) replace(answer.items)
    else add(answer.items)
    // Null is turned into undefined, as only that makes the deck fall back to its default quota.
    count(answer.quota ?? undefined)
    poolStatus.value = answer.poolStatus ?? 'NONE'
    poolSource.value = answer.poolSource ?? 'NONE'
    recommendationsPending.value = answer.recommendationsPending ?? false
    estimatedReadyAt.value = answer.estimatedReadyAt ?? null
  }

  function fail() {
    error.value = true
    loadStatus.value = 'error'
  }

  function pollLater() {
    // At 2.5 seconds each, 90 waits come to 225 seconds, plus the time of the requests. Only
    // `load` and `reset` start the count afresh.
    if (polls >= MOST_POLLS) return fail()
    polls++
    loadStatus.value = 'polling'
    nextPoll.start()
  }

  const hasCards = () => deck.items.value.length > 0

  async function poll() {
    if (!userId.value) return
    // `nudgePoll` may come in while a turn is waiting; without this, that turn would ask a second
    // time.
    nextPoll.stop()
    const current = generation
    const { answer, count } = await ask(userId.value)
    if (current !== generation) return
    if (answer.status === 'ok') take(answer.data, count)
    // Any card ends the polling, even after a failed answer, but a rate limit keeps it going.
    // `poolStatus` is read after `take` has updated it.
    const isSettled =
      answer.status === 'ok'
        ? ['READY', 'PENDING_SIGNALS', 'NO_INVENTORY'].includes(poolStatus.value) || hasCards()
        : answer.status !== 'rate_limited' && hasCards()
    if (isSettled) loadStatus.value = 'ready'
    else pollLater()
  }

  async function load({ force = false } = {}) {
    if (!userId.value || (loadStatus.value === 'loading' && !force)) return
    // A forced load can overtake one that is still running, whose answer then no longer matches.
    const current = ++generation
    nextPoll.stop()
    polls = 0
    loadStatus.value = 'loading'
    error.value = false
    unauthorized.value = false
    const { answer, count } = await ask(userId.value)
    if (current !== generation) return
    if (answer.status === 'rate_limited') return pollLater()
    if (answer.status === 'unauthorized') {
      unauthorized.value = true
      loadStatus.value = 'error'
      return
    }
    if (answer.status !== 'ok') return fail()
    take(answer.data, count)
    // Only an empty pool that is still being built is worth asking again. Any other empty pool
    // counts as ready.
    if (!hasCards() && poolStatus.value === 'BUILDING') pollLater()
    else loadStatus.value = 'ready'
  }

  async function refill() {
    if (!userId.value || isRefilling.value || ['loading', 'polling'].includes(loadStatus.value)) return
    const current = generation
    isRefilling.value = true
    const { answer, count } = await ask(userId.value)
    // Cleared before the check below, as `reset` leaves this flag alone and an outdated refill
    // would otherwise block later ones.
    isRefilling.value = false
    if (current !== generation) return
    if (answer.status === 'ok') take(answer.data, count)
    // Nothing came and nothing is left, so a full load takes over, which can go on to poll.
    if (!hasCards()) await load({ force: true })
  }

  async function recordSwipe(card: SwipeCard, action: SwipeAction): Promise<SwipeResult> {
    const player = userId.value
    if (!player) return { ok: false, reason: 'error' }
    return swipe(
      card,
      () => api.recordSwipe(player, { gameId: cardId(card), gameType: card.gameType, action }),
      () => {
        if (action === 'LIKE') addLike(card)
        // The swiped card has already left the deck: a swipe with six cards leaves five and asks
        // for more.
        if (deck.items.value.length <= REFILL_AT && !deck.isQuotaExhausted.value) void refill()
      },
    )
  }

  function reset() {
    generation++
    polls = 0
    nextPoll.stop()
    userId.value = null
    deck.reset()
    taste.reset()
    poolStatus.value = 'NONE'
    poolSource.value = 'NONE'
    recommendationsPending.value = false
    estimatedReadyAt.value = null
    loadStatus.value = 'idle'
    unauthorized.value = error.value = false
  }

  const stopListening = onStreamEvent(
    'SWIPE_POOL_READY',
    () => void load({ force: true }),
    () => poolStatus.value !== 'READY' && load({ force: true }),
  )
  onScopeDispose(stopListening)
  onSessionEnd('pathlume', reset)

  return {
    ...deck,
    ...taste,
    userId,
    poolStatus,
    poolSource,
    recommendationsPending,
    estimatedReadyAt,
    loadStatus,
    unauthorized,
    error,
    isFetching: computed(
      () => ['loading', 'polling'].includes(loadStatus.value) || isRefilling.value || deck.isLastUnanswered.value,
    ),
    async init(player: string) {
      // The same player again changes nothing once a load has begun, even if it failed; `load` is
      // there to try again.
      if (player === userId.value && loadStatus.value !== 'idle') return
      // Comes before the new id is set, since `reset` clears it.
      if (player !== userId.value) reset()
      userId.value = player
      await load()
    },
    load,
    /** The player looks again: no need to wait for the next turn. */
    nudgePoll() {
      if (loadStatus.value === 'polling') void poll()
    },
    recordSwipe,
    reset,
  }
})
