/*
 * Turns the current card into the texts, icons, price and rating that the interface shows. Every
 * fact is computed from the same game, so all of them follow when the getter returns another card.
 * For a price that the usual formatter can't handle, the cents are divided by 100 and shown with
 * the currency's code.
 */
import { computed, reactive } from 'vue'
import { formatAmount } from '../../../domain/games/best-price.ts'
import { formatGamePrice } from '../../../domain/games/game-price.ts'
import { gameDeviceIcon, gameSourceIcon, gameStoreLabel } from '../../../domain/games/game-sources.ts'
import { gameTags } from '../../../domain/games/game-tags.ts'
import type { Game } from '../../../domain/games/game.ts'
import type { SwipeCard } from '../../../domain/pathlume/swipe-card.ts'

/**
 * Ratings arrive in points: 85 points become 4.25 stars.
 */
const POINTS_PER_STAR = 20

/** Unknown currencies are shown with their code. */
const priceOf = (game: Game) =>
  formatGamePrice(game) ??
  (typeof game.priceInCents === 'number' ? formatAmount(game.priceInCents / 100, game.priceCurrency ?? '') : undefined)

/** The facts about a game that cards and panels show. */
export function useCardFacts(card: () => SwipeCard) {
  // Undefined for a card without an external game; the facts then fall back to empty texts, no
  // tags and a rating of 0.
  const game = computed(() => card().externalGame)
  return reactive({
    game,
    name: computed(() => game.value?.name ?? ''),
    description: computed(() => game.value?.description ?? ''),
    developer: computed(() => game.value?.developer),
    cover: computed(() => game.value?.storeImageUrl),
    store: computed(() => {
      // The defaults also let this run without a game. An empty link becomes undefined below.
      const { storeLink = null, source = '' } = game.value ?? {}
      const name = gameStoreLabel({ storeLink, source })
      return name ? { name, icon: gameSourceIcon(source), link: storeLink || undefined } : undefined
    }),
    deviceIcon: computed(() => gameDeviceIcon(game.value?.source)),
    price: computed(() => game.value && priceOf(game.value)),
    /** From 0 to 5; 0 if nobody has rated the game. */
    rating: computed(() => (game.value?.aggregatedRating ?? 0) / POINTS_PER_STAR),
    tags: computed(() => (game.value ? gameTags(game.value) : [])),
  })
}
