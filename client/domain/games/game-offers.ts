import { cheapestOf } from './best-price.ts'
import type { Game, GameListing } from './game.ts'
import type { PriceDeal } from './price-api.ts'

/** The game in each shop that sells it; one that tells of no shops is its own offer. */
export function gameOffers({ platforms = [], source = '', ...game }: Game): readonly GameListing[] {
  return platforms.length > 0 ? platforms : [{ source, ...game }]
}

/** What its shops ask for the game, the least of them, in whole units. Nothing when none tells. */
export const listPriceOf = (game: Game) =>
  cheapestOf(
    gameOffers(game).flatMap(({ priceInCents, priceCurrency }) =>
      typeof priceInCents === 'number' ? { price: priceInCents / 100, currency: priceCurrency || 'USD' } : [],
    ),
  )

/** The number by which Steam knows the game. */
export const steamAppIdOf = (game: Game) =>
  gameOffers(game)
    .map(({ source, storeId }) => (source === 'STEAM' ? Number(storeId) : 0))
    .find((id) => id > 0 && Number.isFinite(id))

export interface PriceToday {
  readonly price: number
  readonly currency: string
  /** A deal's, which is below the shops' own. */
  readonly isDeal: boolean
  /** What the shops ask, where a deal undercuts them. */
  readonly before?: number
}

/** What a game costs, all deals considered. Amounts in different currencies are never compared. */
export function priceToday(game: Game, deals: readonly PriceDeal[]): PriceToday | undefined {
  const list = listPriceOf(game)
  const deal = cheapestOf(deals, list?.currency)
  if (!list) return deal && { price: deal.price, currency: deal.currency, isDeal: true }
  if (deal?.currency !== list.currency || deal.price >= list.price) return { ...list, isDeal: false }
  return { price: deal.price, currency: deal.currency, isDeal: true, before: list.price }
}
