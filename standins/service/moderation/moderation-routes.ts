/*
 * Lets admins sanction players, remove or restore their content, and read the log of staff
 * actions. The handlers that change something look up the player first and write to the log last,
 * so a step that throws leaves no entry.
 */
import { z } from 'zod'
import { pageOf } from '../http/paging.ts'
import { Refusal } from '../http/refusal.ts'
import { route, type Route } from '../http/router.ts'
import type { Service } from '../topics.ts'
import { purgeContent } from './purge.ts'

const MOST_DAYS = 365

/**
 * The length may be missing or null, except for `SUSPEND`. With other actions it is accepted but
 * has no effect.
 */
const sanction = z
  .object({
    action: z.enum(['WARN', 'SUSPEND', 'BAN', 'REINSTATE']),
    durationDays: z.number().int().min(1).max(MOST_DAYS).nullish(),
    reason: z.string().trim().max(2000).nullish(),
  })
  .refine(({ action, durationDays }) => action !== 'SUSPEND' || durationDays, 'A suspension needs its days')

/** Suspending, banning and removing content, and the record of all such actions. */
export function moderationRoutes(service: Service): Route[] {
  const { people, sanctions, contentReports, moderationLog } = service

  const access = 'admin'
  return [
    route('GET /api/moderation/actions', { access }, ({ query }) =>
      pageOf(moderationLog.newest(), query, moderationLog.view),
    ),
    route(
      'POST /api/moderation/users/:userId/sanction',
      { access, body: sanction },
      ({ player: moderator, params, body: { action, durationDays, reason } }) => {
        const player = people.find(params.userId)
        // `WARN` matches none of these conditions, so a warning is only recorded in the log.
        if (action === 'SUSPEND' && durationDays) sanctions.suspend(player, durationDays)
        if (action === 'BAN') sanctions.ban(player)
        if (action === 'REINSTATE') sanctions.lift(player)
        moderationLog.add(moderator, `${action}_USER`, { userId: player.userId, note: reason })
      },
    ),
    route('POST /api/moderation/users/:userId/purge-content', { access }, async ({ player: moderator, params }) => {
      const player = people.find(params.userId)
      // Awaited before logging, so that an entry stands for a finished purge.
      const counts = await purgeContent(service, player)
      moderationLog.add(moderator, 'PURGE_USER_CONTENT', { userId: player.userId })
      return counts
    }),
    route('POST /api/moderation/users/:userId/restore-content', { access }, ({ player: moderator, params }) => {
      const player = people.find(params.userId)
      const restored = contentReports.restore(player)
      // `restore` uses up the records of the purge, so a second call in a row counts 0 and is
      // refused, without a log entry.
      if (restored.posts + restored.comments === 0) {
        throw new Refusal(409, 'NOTHING_PURGED', 'Nothing has been purged since the last time')
      }
      moderationLog.add(moderator, 'RESTORE_USER_CONTENT', { userId: player.userId })
      return restored
    }),
  ]
}
