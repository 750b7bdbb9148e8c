/*
 * Works out shop offers and bundles for a game from the catalogue. Nothing is stored: prices
 * follow from the game's listings and the shop's reduction, and end dates from the time passed in.
 * Both functions accept an undefined game and return an empty list for it, so callers can pass on
 * a failed lookup.
 */
import type { Game } from './records.ts'

const DAY_MS = 24 * 3_600_000

/** Invented shops, and by about how much each reduces its prices. */
const shops = [
  { shopId: 61, shopName: 'Lantern Games', off: 0, currency: 'USD', address: 'https://lantern-games.example' },
  { shopId: 35, shopName: 'Keyhole', off: 20, currency: 'USD', address: 'https://keyhole.example' },
  { shopId: 16, shopName: 'Second Shelf', off: 35, currency: 'USD', address: 'https://second-shelf.example' },
  { shopId: 52, shopName: 'Kontor Neun', off: 30, currency: 'EUR', address: 'https://kontor-neun.example' },
] as const

/** A reduced price, which ends with .99. */
const reduced = (priceInCents: number, off: number) => Math.floor((priceInCents / 100) * (1 - off / 100)) + 0.99

/** Today's prices of a game, cheapest first. A shop only sells games that have a price in its currency. */
export function dealsOf(game: Game | undefined, now: number) {
  if (!game) return []
  const { name, hashtag, listings } = game
  const deals = shops.flatMap(({ shopId, shopName, off, currency, address }) => {
    // The first listing in the shop's currency counts. The empty object lets the pattern work when
    // there is none.
    const { priceInCents } = listings.find(({ priceCurrency }) => priceCurrency === currency) ?? {}
    // Covers a missing price, null and 0, so free games have no deals. `flatMap` makes the empty
    // list vanish from the result.
    if (!priceInCents) return []
    const regularPrice = priceInCents / 100
    // For 2499 cents and 20 off, 24.99 × 0.8 is 19.992, which becomes 19.99. A shop without a
    // reduction keeps the exact price.
    const price = off > 0 ? reduced(priceInCents, off) : regularPrice
    // The cut is worked out from the final price, so it can differ from `off`: with 35 off, 24.99
    // becomes 16.99, a cut of 32. The length of the name varies the rest: Hollow Reach has 12
    // characters, so its reduced offers end in 6 days.
    return {
      url: `${address}/${hashtag}`,
      gameTitle: name,
      price,
      currency,
      regularPrice,
      cut: Math.round((1 - price / regularPrice) * 100),
      historicalLow: name.length % 3 === 0 && off === 35,
      expiry: off > 0 ? new Date(now + (3 + (name.length % 9)) * DAY_MS).toISOString() : null,
      shopId,
      shopName,
    }
  })
  return deals.toSorted((a, b) => a.price - b.price)
}

/**
 * The names in `games` must be spelled exactly as in the catalogue, because `bundlesOf` compares
 * them as they are. `daysLeft` counts from the moment of asking, so a bundle doesn't run out.
 */
const bundles = [
  {
    title: 'Small wheels, big noise',
    pageName: 'Keyhole',
    address: 'https://keyhole.example/bundles/small-wheels-big-noise',
    games: ['Driftline 88', 'Pocket Derby'],
    daysLeft: 12,
    price: 14.99,
    currency: 'USD',
  },
  {
    title: 'Nights you will not sleep through',
    pageName: 'Second Shelf',
    address: 'https://second-shelf.example/bundles/nights',
    games: ['Gloamwood', 'Longnight', 'Hollow Reach'],
    daysLeft: 3,
    price: 18,
    currency: 'USD',
  },
  {
    title: 'Wasser, Wind und Winter',
    pageName: 'Kontor Neun',
    address: 'https://kontor-neun.example/pakete/wasser-wind-winter',
    games: ['Saltmere', 'Longnight'],
    daysLeft: 1,
    price: 21.5,
    currency: 'EUR',
  },
]

/** Bundles that contain this game. */
export const bundlesOf = (game: Game | undefined, now: number) =>
  bundles
    .filter(({ games }) => game && games.includes(game.name))
    .map(({ title, pageName, address, daysLeft, price, currency }) => ({
      url: address,
      title,
      pageName,
      expiry: new Date(now + daysLeft * DAY_MS).toISOString(),
      price,
      currency,
    }))
