import { midnight } from '../../../core/time/relative-time.ts'
import { decimal } from '../../../i18n/decimal.ts'
import { appTranslate } from '../../../i18n/index.ts'
import type { PriceDeal } from '../price-api.ts'

const DAY_MS = 86_400_000
const HORIZON_DAYS = 7

/**
 * How many days an offer still lasts; 0 when it ends today. Null when it is over, or its end is so far away that it
 * isn't a real date.
 */
export function daysLeft(expiry: string | null, now: Date): number | null {
  const end = new Date(expiry ?? Number.NaN)
  if (!(end > now)) return null
  const days = Math.round((midnight(end).getTime() - midnight(now).getTime()) / DAY_MS)
  return days > HORIZON_DAYS ? null : days
}

/** What a shop asks, with the code of its currency: shops all over the world stand side by side. */
export const dealPrice = ({ price, currency }: Pick<PriceDeal, 'price' | 'currency'>) =>
  price > 0 ? `${decimal(price, 2)} ${currency}` : appTranslate('labels.free')
