import { appTranslate } from '../../i18n/index.ts'
import { formatAmount } from './best-price.ts'
import type { GameListing } from './game.ts'

type Price = Pick<GameListing, 'free' | 'priceInCents' | 'priceCurrency'>

/** In the player's language. */
export function formatGamePrice({ free, priceInCents, priceCurrency }: Price): string | null {
  if (free) return appTranslate('pages.games.discover.free')
  if (priceInCents === null || priceInCents === undefined) return null
  return formatAmount(priceInCents / 100, priceCurrency || 'USD')
}
