/*
 * Builds the player-facing routes of the creator program and of signup codes. The handlers keep no
 * state: bodies are checked by the schemas, and the work is passed on to the services. Applying
 * and joining go through a once-wrapper, whose request key is handed on with the change.
 */
import { z } from 'zod'
import { createOnce } from '../http/once.ts'
import { reply, route, type Route } from '../http/router.ts'
import type { Service } from '../topics.ts'
import type { CreatorTerm } from './records.ts'

const DAY_MS = 86_400_000
const WEEK_MS = 7 * DAY_MS

const application = z.object({
  creatorName: z.string().trim().min(1).max(100),
  channels: z
    .array(
      z.object({
        platform: z.enum(['TWITCH', 'YOUTUBE', 'INSTAGRAM', 'TIKTOK']),
        url: z.string().trim().min(1).max(300),
      }),
    )
    .min(1)
    .max(8),
  largestFollowing: z.int().min(0).max(1_000_000_000),
  contentDescription: z.string().trim().min(1).max(500),
})

/** What players see of the creator program, and how signups are credited to those who invited them. */
export function creatorRoutes({ url, profiles, signupCodes, creators, now }: Service): Route[] {
  const appliedOnce = createOnce(creators.applicationBy)
  const joinedOnce = createOnce(creators.membershipBy)

  return [
    route('GET /api/creators/me', { access: 'player' }, ({ player }) => creators.stateOf(player)),
    route('POST /api/creators/applications', { access: 'player', body: application }, async (call) => {
      const made = await appliedOnce(call, async (requestKey) =>
        creators.apply(call.player, { ...call.body, requestKey }),
      )
      // The view is the stored record minus these two fields, so the applicant doesn't see the
      // staff's note. Any other private field added to the record would reach the player unless it
      // is taken out here too.
      const { requestKey: _key, reviewNote: _note, ...view } = made
      return reply(201, view)
    }),
    route('POST /api/creators/join', { access: 'player', body: z.object({}) }, async (call) => {
      // The membership itself is dropped. The answer has the same shape as GET /api/creators/me,
      // so a client can replace its state with it.
      await joinedOnce(call, async (requestKey) => creators.join(call.player, requestKey))
      return creators.stateOf(call.player)
    }),
    route('GET /api/creators/me/dashboard', { access: 'player' }, ({ player }) => {
      // The empty object lets a player without a membership fall through to the check below
      // instead of failing here.
      const { status, term } = creators.membershipOf(player.userId) ?? {}
      if (status !== 'ACTIVE' || !term) return undefined
      // A rolling seven days, not a calendar week. It isn't cut off at the term's start, so early
      // in a term it also covers days before it.
      const weekStart = now() - WEEK_MS
      return {
        ...daysOf(term, now()),
        profileViewsThisTerm: profiles.viewsOf(player, Date.parse(term.startsAt)),
        profileViewsThisWeek: profiles.viewsOf(player, weekStart),
        signupsThisTerm: creators.signupsOf(player.userId, term),
        signupsThisWeek: signupCodes.countFor(player.userId, weekStart),
        code: signupCodes.codeOf(player.userId) ?? null,
        brandingKitUrl: `${url}/site/kestova-branding-kit.zip`,
      }
    }),

    route('GET /api/signup-codes/mine', { access: 'player' }, ({ player }) => {
      const code = signupCodes.codeOf(player.userId)
      return code ? { code, signupCount: signupCodes.countOf(code) } : undefined
    }),
    route('GET /api/signup-codes/lookup', { access: 'visitor' }, ({ query }) => {
      // `query.get` gives null for a missing parameter, while the lookup expects undefined. An
      // active code wins over the profile if both are given.
      const found = signupCodes.find({
        code: query.get('code') ?? undefined,
        profile: query.get('profile') ?? undefined,
      })
      // `found` carries the whole code record, with its owner's id and description. Visitors may
      // call this route, so just these two values leave it.
      return found && { code: found.code, holderDisplayName: found.holder?.displayName }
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

function daysOf({ number: termNumber, startsAt: termStartsAt, endsAt: termEndsAt }: CreatorTerm, now: number) {
  // Days count from 1. A 91-day term that began 71 days ago is on day 72 with 19 days left; on day
  // 91 there are 0 left, and after the end the number turns negative.
  const start = Date.parse(termStartsAt)
  const termDay = Math.floor((now - start) / DAY_MS) + 1
  const termLengthDays = Math.round((Date.parse(termEndsAt) - start) / DAY_MS)
  return { termNumber, termStartsAt, termEndsAt, termDay, termLengthDays, daysLeft: termLengthDays - termDay }
}
