/*
 * Holds a player's latest likes and the taste that the service derives from them, each read on
 * demand and kept until `reset`. `addLike` lists a like without waiting for the service and counts
 * it towards the threshold; from there on, it has the taste read again. The player is looked up at
 * each load, and `visit` tells answers from before a reset apart.
 */
import { useTimeoutFn } from '@vueuse/core'
import { ref, shallowRef } from 'vue'
import { useSwipeApi, type LikedSwipe, type TasteProgress } from './pathlume-api.ts'
import { cardId, type SwipeCard } from './swipe-card.ts'

const RECENT_LIKES = 5
const REFRESH_MS = 3000

/** What a player liked lately, and what the service makes of it. */
export function createTaste(currentUser: () => string | null) {
  const api = useSwipeApi()
  /** Up to five, the latest first. */
  const recentLikedSwipes = shallowRef<readonly LikedSwipe[]>([])
  const swipeHistoryLoaded = ref(false)
  const swipeHistoryLoading = ref(false)
  const personality = shallowRef<TasteProgress | null>(null)
  const personalityLoading = ref(false)
  /** Answers that were asked for before the last reset are another player's. */
  let visit = 0

  async function loadSwipeHistory({ force = false } = {}) {
    const userId = currentUser()
    if (!userId || swipeHistoryLoading.value || (swipeHistoryLoaded.value && !force)) return
    const asked = visit
    swipeHistoryLoading.value = true
    const answer = await api.getSwipeHistory(userId, 'LIKE', RECENT_LIKES)
    // The loading flag is left alone: `reset` has cleared it, and a newer load may have set it
    // again.
    if (asked !== visit) return
    swipeHistoryLoading.value = false
    // The loaded flag stays as it was, so a first read that failed is repeated at the next call.
    if (answer.status !== 'ok') return
    recentLikedSwipes.value = answer.data.items
    swipeHistoryLoaded.value = true
  }

  async function loadPersonality({ force = false } = {}) {
    const userId = currentUser()
    if (!userId || personalityLoading.value || (personality.value && !force)) return
    const asked = visit
    personalityLoading.value = true
    const answer = await api.getSwipePersonality(userId)
    if (asked !== visit) return
    personalityLoading.value = false
    if (answer.status === 'ok') personality.value = answer.data
  }

  /** Several likes in a row are learned from together. */
  const refresh = useTimeoutFn(
    () => (personalityLoading.value ? refresh.start() : void loadPersonality({ force: true })),
    REFRESH_MS,
    { immediate: false },
  )

  // Counts ahead of the service. With a threshold of 10, the tenth like reads the taste at once;
  // the eleventh starts the timer, and likes within its three seconds share that one read. Before
  // the taste is known, there is nothing to count on.
  function learn() {
    if (!personality.value) return
    const { likes, threshold, ...rest } = personality.value
    personality.value = { ...rest, threshold, likes: likes + 1 }
    if (likes + 1 === threshold) void loadPersonality({ force: true })
    else if (likes + 1 > threshold && !refresh.isPending.value) refresh.start()
  }

  return {
    recentLikedSwipes,
    swipeHistoryLoaded,
    swipeHistoryLoading,
    personality,
    personalityLoading,
    loadSwipeHistory,
    loadPersonality,
    addLike(card: SwipeCard) {
      const gameId = cardId(card)
      const { name = null, storeImageUrl = null, storeLink = null } = card.externalGame ?? {}
      const like: LikedSwipe = {
        swipeId: `optimistic-${gameId}-${Date.now()}`,
        gameId,
        gameType: card.gameType,
        action: 'LIKE',
        createdAt: new Date().toISOString(),
        gameTitle: name,
        coverImageLink: storeImageUrl,
        storeLink,
      }
      // Until the history is read the like is not listed, as that read replaces the whole list.
      if (swipeHistoryLoaded.value) {
        // A game that was liked before moves to the front instead of standing there twice.
        const others = recentLikedSwipes.value.filter((each) => each.gameId !== gameId)
        recentLikedSwipes.value = [like, ...others].slice(0, RECENT_LIKES)
      }
      learn()
    },
    reset() {
      visit++
      refresh.stop()
      recentLikedSwipes.value = []
      swipeHistoryLoaded.value = swipeHistoryLoading.value = personalityLoading.value = false
      personality.value = null
    },
  }
}
