/*
 * Offers achievements over HTTP: a player's own progress, reports from devices and the tour, and
 * what others may see on a profile. Bodies are checked by schemas before they reach the
 * achievements service, which does the counting and storing. The public reads share one check of
 * whether the viewer may read that user.
 */
import { z } from 'zod'
import { notFound } from '../http/refusal.ts'
import { route, type Route } from '../http/router.ts'
import { refuseForeign } from '../people/own.ts'
import type { Viewer } from '../people/records.ts'
import type { Service } from '../topics.ts'
import { deeds, tourPages } from './catalogue.ts'

/**
 * Optional, because a device may leave out totals. Leaving one out is different from sending 0,
 * which overwrites the earlier total.
 */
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

export function achievementRoutes({ people, achievements }: Service): Route[] {
  // Someone who may not read the user gets an empty list and no refusal. For a single achievement
  // this turns into "not found", the same answer as for one that hasn't been earned.
  const earnedFor = (viewer: Viewer, userId: string) =>
    people.mayRead(viewer, userId) ? achievements.earned(userId) : []

  return [
    route('GET /api/achievements/progress', { access: 'player' }, ({ player }) => achievements.list(player)),
    route('POST /api/achievements/progress', { access: 'player', body: report, perMinute: 60 }, ({ player, body }) => {
      // Keeps just the deeds that were sent, so the device id and `backfill` don't end up among
      // the totals. Booleans become numbers: 4 clips and a saved style give clips 4 and styleSaved
      // 1.
      const given = deeds.flatMap((deed) => (body[deed] === undefined ? [] : [[deed, Number(body[deed])] as const]))
      achievements.reportDevice(player, body.deviceId, Object.fromEntries(given))
      // Must come after the report, because it counts the stored totals. A backfill gives the same
      // achievements without notifications.
      achievements.review(player, { quiet: body.backfill })
    }),
    route(
      'POST /api/achievements/progress/tour',
      { access: 'player', body: z.object({ page: z.enum(tourPages) }) },
      ({ player, body }) => achievements.visitPage(player, body.page),
    ),
    route('GET /api/users/:userId/achievements', { access: 'visitor' }, ({ params, player }) =>
      earnedFor(player, params.userId),
    ),
    route('GET /api/users/:userId/achievements/showcased', { access: 'visitor' }, ({ params, player }) =>
      earnedFor(player, params.userId)
        .filter(({ showcased }) => showcased)
        .toSorted((a, b) => (a.sortOrder ?? 0) - (b.sortOrder ?? 0)),
    ),
    route(
      'GET /api/users/:userId/achievements/:code',
      { access: 'visitor' },
      ({ params: { userId, code }, player }) => {
        const found = earnedFor(player, userId).find(({ achievementCode }) => achievementCode === code)
        if (!found) throw notFound('achievement')
        return found
      },
    ),
    route(
      'PATCH /api/users/:userId/achievements/showcase',
      { access: 'player', body: z.object({ achievementIds: z.array(z.string()).max(20) }) },
      ({ params: { userId }, player, body }) => {
        // Comes before the change, which is made for the signed-in player, while the answer is
        // read for the user in the address.
        refuseForeign(player, userId)
        achievements.showcase(player, body.achievementIds)
        return achievements.earned(userId)
      },
    ),
  ]
}
