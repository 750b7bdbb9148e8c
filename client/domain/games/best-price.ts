import { appTranslate, currentLocale } from '../../i18n/index.ts'
import type { PriceDeal } from './price-api.ts'

type Offer = Pick<PriceDeal, 'price' | 'currency'>

/**
 * The cheapest of several offers, the first of equal ones. Amounts in different currencies can't be compared: those in
 * the wanted one count, else those in the first offer's.
 */
export function cheapestOf<Deal extends Offer>(deals: readonly Deal[], currency?: string | null): Deal | undefined {
  const wanted = deals.some((deal) => deal.currency === currency) ? currency : deals[0]?.currency
  return deals
    .filter((deal) => deal.currency === wanted)
    .reduce<Deal | undefined>((best, deal) => (best && best.price <= deal.price ? best : deal), undefined)
}

/** An amount in whole units, as the player's language writes it; a currency that nobody knows keeps its code. */
export function formatAmount(price: number, currency: string): string {
  if (price <= 0) return appTranslate('labels.free')
  try {
    return new Intl.NumberFormat(currentLocale(), { style: 'currency', currency }).format(price)
  } catch {
    return `${price.toFixed(2)} ${currency}`
  }
}
