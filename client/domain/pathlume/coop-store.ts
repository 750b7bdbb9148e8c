/*
 * Holds the state of a swipe deck shared with one friend: its cards, the day's quota, the matches,
 * and the latest match to celebrate. `init` sets the pair and loads the deck and the matches;
 * swipes then go through `recordSwipe`, and stream events about the same friend drop cards or
 * reload matches. The card list itself is kept by the swipe deck, which this store refills when it
 * runs empty. Requests may overlap, so counters decide which answer still counts.
 */
import { defineStore } from 'pinia'
import { onScopeDispose, ref, shallowRef } from 'vue'
import { onSessionEnd } from '../../core/session/teardown.ts'
import { keepQuietAbout, onStreamEvent } from '../notifications/index.ts'
import { textOf, type Metadata } from '../notifications/metadata.ts'
import { useCoopApi, type CoopMatch } from './pathlume-api.ts'
import { cardId, type SwipeAction, type SwipeCard, type SwipeResult } from './swipe-card.ts'
import { createSwipeDeck } from './swipe-deck.ts'

/** One's own yes met the friend's. */
export interface MatchEvent {
  readonly gameId: string
  /** Empty when nobody knows what the game is called. */
  readonly title: string
  /**
   * False until `consumeMatchEvent` has handed the event out.
   */
  readonly consumed: boolean
}

const TOLD_BY_THE_PAGE = new Set(['COOP_GAME_MATCHED', 'COOP_SESSION_STARTED'])

/** The deck that the player shares with one friend, and the games that both like. */
export const useCoopMatchStore = defineStore('pathlume-coop-store', () => {
  const api = useCoopApi()
  const userId = ref<string | null>(null)
  const partnerId = ref<string | null>(null)
  // `deck` has what the store hands on. The rest is only used here, or not at all.
  const { replace, startCount, swipe, drop, add: _unused, ...deck } = createSwipeDeck(() => void load())

  const loadStatus = ref<'idle' | 'loading' | 'ready' | 'error'>('idle')
  const unauthorized = ref(false)
  const forbidden = ref(false)
  const error = ref(false)
  const matches = shallowRef<readonly CoopMatch[]>([])
  const matchEvent = shallowRef<MatchEvent | null>(null)
  /** Grow with each load, so that older answers can be dropped. */
  let [loads, matchLoads] = [0, 0]

  async function load() {
    if (!partnerId.value) return
    const current = ++loads
    loadStatus.value = 'loading'
    error.value = unauthorized.value = forbidden.value = false
    const count = startCount()
    const [cards, quota] = await Promise.all([api.getCoOpDeck(partnerId.value), api.getCoOpQuota()])
    // A newer load or a `reset` has raised the counter meanwhile. Without this check, a late
    // answer could put the last friend's cards into the new friend's deck.
    if (current !== loads) return
    // A quota that fails to come does not fail the load: the status below follows the cards alone.
    if (quota.status === 'ok') count(quota.data)
    if (cards.status === 'ok') replace(cards.data.recommendations ?? [])
    else if (cards.status === 'unauthorized') unauthorized.value = true
    else if (cards.status === 'forbidden') forbidden.value = true
    else error.value = true
    loadStatus.value = cards.status === 'ok' ? 'ready' : 'error'
  }

  async function loadMatches() {
    if (!partnerId.value) return
    const current = ++matchLoads
    const answer = await api.getCoOpMatches(partnerId.value)
    // A failed answer leaves the list as it is, including a match that `celebrate` has just put
    // there.
    if (current === matchLoads && answer.status === 'ok') matches.value = answer.data
  }

  function celebrate(gameId: string, card: SwipeCard) {
    matchEvent.value = { gameId, title: card.externalGame?.name ?? '', consumed: false }
    // The match is listed at once, with this device's time, and `loadMatches` then replaces the
    // list by the service's own. The check keeps a game that is already listed from showing twice.
    if (!matches.value.some((match) => match.gameId === gameId)) {
      const match = { gameId, gameType: card.gameType, matchedAt: new Date().toISOString(), game: card }
      matches.value = [match, ...matches.value]
    }
    void loadMatches()
  }

  /** The service deals so many cards at a time. */
  function dealMore() {
    // Asking for 'ready' prevents a second load while one is running, and endless retries after an
    // error. `load` never calls this, so an empty answer starts no loop.
    if (deck.items.value.length === 0 && !deck.isQuotaExhausted.value && loadStatus.value === 'ready') void load()
  }

  function dropCard(gameId: string) {
    // A card that is being swiped has already left the list, but the deck must still hear that it
    // is gone, or a failed swipe would put it back. News of a game that is not listed deals no new
    // cards.
    if (!deck.items.value.some((card) => cardId(card) === gameId)) return drop(gameId)
    drop(gameId)
    dealMore()
  }

  async function recordSwipe(card: SwipeCard, action: SwipeAction): Promise<SwipeResult> {
    const partner = partnerId.value
    if (!partner) return { ok: false, reason: 'error' }
    const send = async () => {
      const answer = await api.recordCoOpSwipe(partner, { gameId: cardId(card), gameType: card.gameType, action })
      // They were friends when the deck was dealt.
      if (answer.status === 'forbidden' && partner === partnerId.value) forbidden.value = true
      return answer
    }
    return swipe(card, send, ({ matched, matchedGameId }) => {
      if (matched && matchedGameId) celebrate(matchedGameId, card)
      dealMore()
    })
  }

  function reset() {
    // Raising both counters makes answers that are still on their way go unused.
    loads++
    matchLoads++
    userId.value = partnerId.value = null
    deck.reset()
    matches.value = []
    matchEvent.value = null
    loadStatus.value = 'idle'
    unauthorized.value = forbidden.value = error.value = false
  }

  const isWithPartner = (metadata: Metadata) =>
    partnerId.value !== null && textOf(metadata, 'partnerId') === partnerId.value
  const stops = [
    keepQuietAbout(({ type, metadata = {} }) => TOLD_BY_THE_PAGE.has(type) && isWithPartner(metadata)),
    onStreamEvent(
      'COOP_CARD_PASSED',
      (metadata) => {
        const gameId = textOf(metadata, 'gameId')
        if (gameId && isWithPartner(metadata)) dropCard(gameId)
      },
      load,
    ),
    onStreamEvent(
      'COOP_GAME_MATCHED',
      (metadata) => {
        if (isWithPartner(metadata)) void loadMatches()
      },
      loadMatches,
    ),
  ]
  // The listeners and quiet rules live outside the store, so they would outlast it if they were
  // not stopped here.
  onScopeDispose(() => stops.forEach((stop) => stop()))
  onSessionEnd('pathlume-coop', reset)

  return {
    ...deck,
    userId,
    partnerId,
    loadStatus,
    unauthorized,
    forbidden,
    error,
    matches,
    matchEvent,
    async init(player: string, partner: string) {
      const isSamePair = player === userId.value && partner === partnerId.value
      // Opening the same pair again keeps the deck, even while it loads or after an error; `load`
      // is what tries again. This call does not wait for a load that is running.
      if (isSamePair && loadStatus.value !== 'idle') return
      reset()
      userId.value = player
      partnerId.value = partner
      await Promise.all([load(), loadMatches()])
    },
    load,
    loadMatches,
    recordSwipe,
    dropCard,
    /** The news of a match, once. */
    consumeMatchEvent(): MatchEvent | null {
      const event = matchEvent.value
      if (!event || event.consumed) return null
      // A new object replaces the old one, because a `shallowRef` does not notice a change inside
      // its value. The caller gets the event as it was, and the next call gets null.
      matchEvent.value = { ...event, consumed: true }
      return event
    },
    async removeMatch(gameId: string) {
      if (!partnerId.value) return
      matchLoads++ // an answer that is on its way still has it
      matches.value = matches.value.filter((match) => match.gameId !== gameId)
      // The match has left the list before the service answers. If the removal fails, the list is
      // read again, so that the match can return.
      if (!(await api.removeCoOpMatch(partnerId.value, gameId))) await loadMatches()
    },
    reset,
  }
})
