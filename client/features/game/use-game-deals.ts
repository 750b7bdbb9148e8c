/*
 * Asks the price service for the deals of one game, sending the list price along if there is one.
 * A game with at least one free offer is marked as free, and its read is set to lazy.
 */
import { settled } from '../../core/service/quiet.ts'
import { useRead } from '../../core/service/use-read.ts'
import type { Game } from '../../domain/games/game.ts'
import { gameOffers, listPriceOf } from '../../domain/games/game-offers.ts'
import { useGamePriceApi } from '../../domain/games/price-api.ts'
import { priceRequestOf } from '../../domain/games/prices/use-game-prices.ts'

async function readDeals(game: Game) {
  const originalPrice = listPriceOf(game)?.price
  // Spreading `false` adds nothing, so the field is left out without a list price, while a price
  // of 0 is still sent.
  const request = { ...priceRequestOf(game), ...(originalPrice !== undefined && { originalPrice }) }
  const answer = await useGamePriceApi().getGamePriceDealsBatch([request])
  return answer[request.key] ?? []
}

/** Today's reduced prices of a game. Free games have none. */
export function useGameDeals(game: Game) {
  const isFree = gameOffers(game).some(({ free }) => free)
  return { isFree, deals: useRead(() => settled(readDeals(game)), { isLazy: isFree }) }
}
