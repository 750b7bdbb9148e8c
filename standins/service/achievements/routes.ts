import { z } from 'zod'
import { forbidden, notFound } from '../http/refusal.ts'
import { route, type Route } from '../http/router.ts'
import type { Service } from '../topics.ts'
import { deeds, tourPages } from './achievements.ts'

const total = z.number().int().nonnegative().optional()
const report = z.object({
  deviceId: z.uuid(),
  clips: total,
  snips: total,
  styledRenders: total,
  styleSaved: z.boolean().optional(),
  vodExported: z.boolean().optional(),
  backfill: z.boolean(),
})

export function achievementRoutes({ achievements }: Service): Route[] {
  return [
    route('GET /api/achievements/progress', { access: 'player' }, ({ player }) => achievements.list(player)),
    route('POST /api/achievements/progress', { access: 'player', body: report, perMinute: 60 }, ({ player, body }) => {
      const given = deeds.flatMap((deed) => (body[deed] === undefined ? [] : [[deed, Number(body[deed])] as const]))
      achievements.reportDevice(player, body.deviceId, Object.fromEntries(given))
      achievements.review(player, { quiet: body.backfill })
    }),
    route(
      'POST /api/achievements/progress/tour',
      { access: 'player', body: z.object({ page: z.enum(tourPages) }) },
      ({ player, body }) => achievements.visitPage(player, body.page),
    ),
    route('GET /api/users/:userId/achievements', { access: 'visitor' }, ({ params }) =>
      achievements.earned(params.userId),
    ),
    route('GET /api/users/:userId/achievements/showcased', { access: 'visitor' }, ({ params }) =>
      achievements.earned(params.userId).filter(({ showcased }) => showcased),
    ),
    route('GET /api/users/:userId/achievements/:code', { access: 'visitor' }, ({ params: { userId, code } }) => {
      const found = achievements.earned(userId).find(({ achievementCode }) => achievementCode === code)
      if (!found) throw notFound('achievement')
      return found
    }),
    route(
      'PATCH /api/users/:userId/achievements/showcase',
      { access: 'player', body: z.object({ achievementIds: z.array(z.string()).max(20) }) },
      ({ params: { userId }, player, body }) => {
        if (userId !== player.userId) throw forbidden('This is another player’s profile')
        achievements.showcase(player, body.achievementIds)
        return achievements.earned(userId)
      },
    ),
  ]
}
