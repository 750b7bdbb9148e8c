/*
 * Checks that `cheapestOf` compares prices within one currency only.
 */
import { expect, test } from 'vitest'
import { cheapestOf } from './best-price.ts'

/**
 * Nothing is offered in GBP, so the first offer's EUR counts; c and d tie at 7, and the earlier
 * wins.
 */
const offers = [
  { price: 9, currency: 'EUR', shop: 'a' },
  { price: 900, currency: 'JPY', shop: 'b' },
  { price: 7, currency: 'EUR', shop: 'c' },
  { price: 7, currency: 'EUR', shop: 'd' },
  { price: 5, currency: 'USD', shop: 'e' },
]

test.each([
  [undefined, 'c'],
  ['USD', 'e'],
  ['JPY', 'b'],
  ['GBP', 'c'],
])('wanted in %s, the cheapest offer is of shop %s', (currency, shop) => {
  expect(cheapestOf(offers, currency)?.shop).toBe(shop)
})
