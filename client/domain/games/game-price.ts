/*
 * Writes a listing's price in the player's language, turning cents into whole units.
 */
import { appTranslate, currentLocale } from '../../i18n/index.ts'
import type { GameListing } from './game.ts'

type Price = Pick<GameListing, 'free' | 'priceInCents' | 'priceCurrency'>

/** In the player's language; a currency that nobody knows gives no price. */
export function formatGamePrice({ free, priceInCents, priceCurrency }: Price): string | null {
  if (free) return appTranslate('pages.games.discover.free')
  // Zero passes this check, so a price of 0 without the `free` flag is written as an amount.
  if (priceInCents === null || priceInCents === undefined) return null
  // `Intl.NumberFormat` throws on a malformed currency code.
  try {
    return new Intl.NumberFormat(currentLocale(), { style: 'currency', currency: priceCurrency ?? 'USD' }).format(
      priceInCents / 100,
    )
  } catch {
    return null
  }
}
