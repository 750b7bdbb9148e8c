import { reactive, watch } from 'vue'
import type { Game } from '../game.ts'
import { steamAppIdOf } from '../game-offers.ts'
import { type PriceDeal, type PriceRequest, useGamePriceApi } from '../price-api.ts'

const NONE: readonly PriceDeal[] = []

export function priceRequestOf(game: Game): PriceRequest {
  const steamAppId = steamAppIdOf(game)
  return { key: game.externalGameId, title: game.name, ...(steamAppId && { steamAppId }) }
}

/**
 * What shops ask for the games on a screen. Each game is asked for once; one without an answer again when other games
 * come or go.
 */
export function useGamePrices(games: () => readonly Game[]) {
  const known = reactive(new Map<string, readonly PriceDeal[] | 'loading'>())

  async function ask(unknown: readonly Game[]) {
    for (const { externalGameId } of unknown) known.set(externalGameId, 'loading')
    const answer = await useGamePriceApi()
      .getGamePriceDealsBatch(unknown.map(priceRequestOf))
      .catch(() => undefined) // logged there, and a screen without prices is still whole
    for (const { externalGameId } of unknown) {
      const deals = answer?.[externalGameId]
      if (deals) known.set(externalGameId, deals)
      else known.delete(externalGameId)
    }
  }

  watch(
    () => JSON.stringify([...new Set(games().map(({ externalGameId }) => externalGameId))].toSorted()),
    () => {
      const unknown = games().filter(({ externalGameId }) => !known.has(externalGameId))
      if (unknown.length > 0) void ask(unknown)
    },
    { immediate: true },
  )

  return {
    dealsOf(externalGameId: string): readonly PriceDeal[] {
      const deals = known.get(externalGameId)
      return deals === undefined || deals === 'loading' ? NONE : deals
    },
    isLoading: (externalGameId: string) => known.get(externalGameId) === 'loading',
  }
}
