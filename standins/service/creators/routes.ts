import { z } from 'zod'
import { Refusal, forbidden, notFound } from '../http/refusal.ts'
import { reply, route, type Route } from '../http/router.ts'
import type { Player } from '../people/records.ts'
import type { Service } from '../topics.ts'

const signupCodeOf = ({ displayName }: Pick<Player, 'displayName'>) =>
  displayName
    .toUpperCase()
    .replaceAll(/[^A-Z0-9_-]/g, '')
    .padEnd(3, 'X')

interface Application {
  userId: string
  createdAt: string
}

/** The creator programme and sign-up codes. */
export function creatorRoutes({ store, people, now }: Service): Route[] {
  const applications = store.table<Application>('creator-applications', ({ userId }) => userId)

  return [
    route('GET /api/creators/me', { access: 'player' }, ({ player }) => {
      const application = applications.get(player.userId)
      if (player.verified)
        return { state: 'ACTIVE', termNumber: 1, termEndsAt: new Date(now() + 60 * 86_400_000).toISOString() }
      return application ? { state: 'PENDING', appliedAt: application.createdAt } : { state: 'NOT_APPLIED' }
    }),
    route(
      'POST /api/creators/applications',
      { access: 'player', body: z.record(z.string(), z.unknown()) },
      ({ player, body }) => {
        if (applications.get(player.userId)) throw new Refusal(409, 'HAS_APPLIED', 'You have applied already')
        return reply(
          201,
          applications.put({ ...body, userId: player.userId, createdAt: new Date(now()).toISOString() }),
        )
      },
    ),
    route('POST /api/creators/join', { access: 'player' }, ({ player }) => {
      if (!player.verified) throw forbidden('Only invited creators can join')
      return { state: 'ACTIVE', termNumber: 1 }
    }),
    route('GET /api/creators/me/dashboard', { access: 'player' }, ({ player }) => {
      if (!player.verified) throw notFound('dashboard')
      const day = 24 * 3_600_000
      return {
        termNumber: 1,
        termStartsAt: new Date(now() - 30 * day).toISOString(),
        termEndsAt: new Date(now() + 60 * day).toISOString(),
        termDay: 30,
        termLengthDays: 90,
        daysLeft: 60,
        profileViewsThisTerm: 4120,
        profileViewsThisWeek: 388,
        signupsThisTerm: 61,
        signupsThisWeek: 7,
        code: signupCodeOf(player),
        brandingKitUrl: null,
      }
    }),

    route('GET /api/signup-codes/mine', { access: 'player' }, ({ player }) => ({
      code: signupCodeOf(player),
      signupCount: 0,
    })),
    route('GET /api/signup-codes/lookup', { access: 'visitor' }, ({ query }) => {
      const code = query.get('code')?.trim().toUpperCase()
      const profile = query.get('profile')?.toLowerCase()
      const holder = people
        .cards()
        .find((player) => signupCodeOf(player) === code || (!code && player.displayName.toLowerCase() === profile))
      return holder && { code: signupCodeOf(holder), holderDisplayName: holder.displayName }
    }),
    route(
      'POST /api/signup-codes/attribute',
      {
        access: 'player',
        body: z.object({ code: z.string().optional(), referredByDisplayName: z.string().optional() }),
      },
      () => undefined,
    ),
  ]
}
