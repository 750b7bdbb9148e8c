/*
 * Answers questions about prices and bundles by a game's title. The catalogue finds the game, and
 * `prices.ts` works out the offers from it and the service's clock.
 */
import { z } from 'zod'
import { route, type Route } from '../http/router.ts'
import type { Service } from '../topics.ts'
import { findGame } from './catalogue.ts'
import { bundlesOf, dealsOf } from './prices.ts'

const asked = z.object({
  key: z.string().max(200),
  title: z.string().max(300),
  originalPrice: z.number().nonnegative().nullish(),
  steamAppId: z.number().positive().nullish(),
})

export function priceRoutes({ now }: Service): Route[] {
  return [
    route(
      'POST /api/price/batch',
      { access: 'anyone', body: z.object({ games: z.array(asked).max(200) }), perMinute: 200 },
      ({ body: { games } }) => {
        // The caller chooses `key` and finds its answer under it, so titles needn't be unique.
        const answers = games.map(({ key, title }) => [key, dealsOf(findGame(title), now())] as const)
        // Unknown games and games without deals are left out instead of getting an empty list.
        return Object.fromEntries(answers.filter(([, deals]) => deals.length > 0))
      },
    ),
    route(
      'POST /api/price/bundles',
      { access: 'anyone', body: asked.pick({ title: true, steamAppId: true }), perMinute: 200 },
      ({ body: { title } }) => bundlesOf(findGame(title), now()),
    ),
  ]
}
