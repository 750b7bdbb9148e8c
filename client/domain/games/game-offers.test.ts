/*
 * Checks today's price from shop listings and deals, and the choice of a Steam number among
 * listings.
 */
import { expect, test } from 'vitest'
import { priceToday, steamAppIdOf } from './game-offers.ts'
import type { PriceDeal } from './price-api.ts'

/**
 * Shops give cents and deals give whole units, so 1499 here competes with 14.99 there.
 */
const offer = (priceInCents: number | null, priceCurrency = 'USD', source = 'EPIC', storeId = '') => ({
  externalGameId: `${source} ${priceInCents}`,
  source,
  storeId,
  priceInCents,
  priceCurrency,
})
const deal = (price: number, currency = 'USD') => ({ price, currency }) as PriceDeal
const game = (...platforms: ReturnType<typeof offer>[]) => ({ externalGameId: 'g', name: 'Longnight', platforms })

// A deal must be strictly lower to count, so 14.99 against 14.99 stays the shop's price without a
// "before". In the third row 9.99 EUR is passed over, and 12 USD undercuts 14.99.
test.each([
  ['a deal below both shops', [offer(1999), offer(1499)], [deal(9.99)], '9.99 USD, before 14.99'],
  ['deals that are no better', [offer(1999), offer(1499)], [deal(14.99), deal(16)], '14.99 USD'],
  ['a smaller number of other money', [offer(1499)], [deal(9.99, 'EUR'), deal(12)], '12 USD, before 14.99'],
  ['nothing but other money', [offer(1499), offer(500, 'EUR')], [deal(9.99, 'EUR')], '14.99 USD'],
  ['deals alone', [offer(null)], [deal(8), deal(7)], '7 USD'],
  ['nothing', [offer(null)], [], 'none'],
])('with %s', (_, offers, deals, shown) => {
  const today = priceToday(game(...offers), deals)
  const before = today?.before === undefined ? '' : `, before ${today.before}`
  expect(today ? `${today.price} ${today.currency}${before}` : 'none').toBe(shown)
})

test('Steam knows a game by a number above zero', () => {
  // The EPIC listing's 7 is ignored, "0" is not above zero and "soon" is not a number, which
  // leaves 620.
  const ids = ['0', 'soon', '620'].map((storeId) => offer(null, 'USD', 'STEAM', storeId))
  expect(steamAppIdOf(game(offer(null, 'USD', 'EPIC', '7'), ...ids))).toBe(620)
})
