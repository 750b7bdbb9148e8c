import { z } from 'zod'
import { Refusal, forbidden, notFound } from '../http/refusal.ts'
import { reply, route, type Route } from '../http/router.ts'
import type { Player } from '../people/records.ts'
import type { Service } from '../topics.ts'

const DAY_MS = 86_400_000
const WEEK_MS = 7 * DAY_MS
const TERM_DAYS = 90
const TERM_MS = TERM_DAYS * DAY_MS

interface Application {
  userId: string
  createdAt: string
}

/** The creator programme and sign-up codes. */
export function creatorRoutes({ store, url, profiles, signupCodes, now }: Service): Route[] {
  const applications = store.table<Application>('creator-applications', ({ userId }) => userId)

  return [
    route('GET /api/creators/me', { access: 'player' }, ({ player }) => {
      const application = applications.get(player.userId)
      if (player.verified) {
        const { termNumber, termEndsAt } = termOf(player, now())
        return { state: 'ACTIVE', termNumber, termEndsAt }
      }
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
      return { state: 'ACTIVE', termNumber: termOf(player, now()).termNumber }
    }),
    route('GET /api/creators/me/dashboard', { access: 'player' }, ({ player }) => {
      if (!player.verified) throw notFound('dashboard')
      const term = termOf(player, now())
      const termStart = Date.parse(term.termStartsAt)
      const weekStart = now() - WEEK_MS
      const code = signupCodes.codeOf(player.userId) ?? null
      return {
        ...term,
        profileViewsThisTerm: profiles.viewsOf(player, termStart),
        profileViewsThisWeek: profiles.viewsOf(player, weekStart),
        signupsThisTerm: code ? signupCodes.countOf(code, termStart) : 0,
        signupsThisWeek: code ? signupCodes.countOf(code, weekStart) : 0,
        code,
        brandingKitUrl: `${url}/site/kestova-branding-kit.zip`,
      }
    }),

    route('GET /api/signup-codes/mine', { access: 'player' }, ({ player }) => {
      const code = signupCodes.codeOf(player.userId)
      return code && { code, signupCount: signupCodes.countOf(code) }
    }),
    route('GET /api/signup-codes/lookup', { access: 'visitor' }, ({ query }) => {
      const found = signupCodes.find({
        code: query.get('code') ?? undefined,
        profile: query.get('profile') ?? undefined,
      })
      return found && { code: found.code, ...(found.holder && { holderDisplayName: found.holder.displayName }) }
    }),
    route(
      'POST /api/signup-codes/attribute',
      {
        access: 'player',
        body: z.object({ code: z.string().optional(), referredByDisplayName: z.string().optional() }),
      },
      ({ player, body: { code, referredByDisplayName: profile } }) => signupCodes.attribute(player, { code, profile }),
    ),
  ]
}

/** Terms follow one another from the day on which the creator came. */
function termOf({ createdAt }: Player, now: number) {
  const first = Date.parse(createdAt)
  const passed = Math.floor((now - first) / TERM_MS)
  const start = first + passed * TERM_MS
  const termDay = Math.floor((now - start) / DAY_MS) + 1
  return {
    termNumber: passed + 1,
    termStartsAt: new Date(start).toISOString(),
    termEndsAt: new Date(start + TERM_MS).toISOString(),
    termDay,
    termLengthDays: TERM_DAYS,
    daysLeft: TERM_DAYS - termDay,
  }
}
