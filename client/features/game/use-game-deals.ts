import { ref, shallowRef } from 'vue'
import type { Game } from '../../domain/games/game.ts'
import { gameOffers, listPriceOf } from '../../domain/games/game-offers.ts'
import { type PriceDeal, useGamePriceApi } from '../../domain/games/price-api.ts'
import { priceRequestOf } from '../../domain/games/prices/use-game-prices.ts'

/** What shops take off a game's price today. Nobody asks about a free one. */
export function useGameDeals(game: Game) {
  const deals = shallowRef<readonly PriceDeal[]>([])
  const state = ref<'loading' | 'done' | 'error'>('done')
  const isFree = gameOffers(game).some(({ free }) => free)

  async function load() {
    state.value = 'loading'
    const originalPrice = listPriceOf(game)?.price
    const request = { ...priceRequestOf(game), ...(originalPrice !== undefined && { originalPrice }) }
    try {
      const answer = await useGamePriceApi().getGamePriceDealsBatch([request])
      deals.value = answer[request.key] ?? []
      state.value = 'done'
    } catch {
      state.value = 'error' // logged there
    }
  }
  if (!isFree) void load()

  return { deals, state, isFree, load }
}
