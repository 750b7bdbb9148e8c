import type { Game } from './records.ts'

const DAY_MS = 24 * 3_600_000

/** Shops of this service's own small world, and how much each takes off a price. */
const shops = [
  { shopId: 61, shopName: 'Lantern Games', cut: 0, address: 'https://lantern-games.example' },
  { shopId: 35, shopName: 'Keyhole', cut: 20, address: 'https://keyhole.example' },
  { shopId: 16, shopName: 'Second Shelf', cut: 35, address: 'https://second-shelf.example' },
] as const

/** What shops ask for a game today, the cheapest first. */
export function dealsOf(game: Game | undefined, now: number) {
  const { priceInCents = 0, name = '', hashtag } = game ?? {}
  if (!priceInCents) return []
  const isLowest = name.length % 3 === 0
  return shops
    .map(({ shopId, shopName, cut, address }) => ({
      url: `${address}/${hashtag}`,
      gameTitle: name,
      price: Math.round(priceInCents * (1 - cut / 100)) / 100,
      currency: 'USD',
      regularPrice: priceInCents / 100,
      cut,
      historicalLow: isLowest && cut === 35,
      expiry: cut > 0 ? new Date(now + (3 + (name.length % 9)) * DAY_MS).toISOString() : null,
      shopId,
      shopName,
    }))
    .toSorted((a, b) => a.price - b.price)
}

/** Packs of games that hold this one. */
export function bundlesOf(game: Game | undefined, now: number) {
  if (!game?.genres?.includes('Racing')) return []
  return [
    {
      url: 'https://keyhole.example/bundles/small-wheels-big-noise',
      title: 'Small wheels, big noise',
      pageName: 'Keyhole',
      expiry: new Date(now + 12 * DAY_MS).toISOString(),
      price: 14.99,
      currency: 'USD',
    },
  ]
}
