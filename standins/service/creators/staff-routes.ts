/*
 * Builds the management routes for applications, memberships, broadcasts and signup codes, each
 * open to admins only. Handlers pass the change to a service and turn the record that comes back
 * into a view, which swaps user ids for display names and leaves out request keys. Changes that a
 * client may send twice mostly run through a once-wrapper that hands a request key to the service.
 * Renewing is different: it passes the idempotency header on directly.
 */
import { z } from 'zod'
import { createOnce } from '../http/once.ts'
import { pageOf } from '../http/paging.ts'
import { route, type Route } from '../http/router.ts'
import type { Service } from '../topics.ts'
import type { CreatorApplication, CreatorMembership, SignupCode } from './records.ts'

const CREATORS = '/api/management/creators'
const CODES = '/api/management/signup-codes'

const review = z.object({ note: z.string().trim().max(2048).optional() })
const chosen = z.object({ userId: z.string() })
/**
 * Trimming and upper-casing come before the pattern, so " okto_9" is accepted as OKTO_9. The
 * lookup upper-cases what players type, so a code stored in lower case could not be found. The
 * length matches the limits for codes that are made from names.
 */
const newCode = z.object({
  code: z
    .string()
    .trim()
    .toUpperCase()
    .regex(/^[A-Z0-9_-]{3,20}$/),
  name: z.string().trim().min(1).max(100),
  description: z.string().trim().max(500).optional(),
  attachedUserId: z.string().optional(),
})

/**
 * The Markdown isn't trimmed, since leading spaces can carry meaning there. It just needs one
 * character that isn't white space.
 */
const message = z.object({ subject: z.string().trim().min(1).max(150), markdown: z.string().regex(/\S/) })

export function creatorStaffRoutes({ broadcasts, creators, signupCodes, people }: Service): Route[] {
  // Null stands for a code without an owner as well as for a player who has no card, so the field
  // stays in the JSON.
  const nameOf = (userId: string | null) => people.card(userId ?? undefined)?.displayName ?? null

  const applicationView = ({ userId, requestKey: _key, ...application }: CreatorApplication) => ({
    ...application,
    displayName: nameOf(userId),
    email: people.emailOf(userId) ?? null,
    reviewNote: application.reviewNote,
    reviewedAt: application.reviewedAt,
  })

  // Someone invited has no term yet and is shown with term number 1 and null dates.
  // `signupsThisTerm` is null then too, so that a 0 means a term in which nobody was counted.
  const membershipView = ({ membershipId, userId, status, term }: CreatorMembership) => ({
    membershipId,
    displayName: nameOf(userId),
    status,
    termNumber: term?.number ?? 1,
    termStartsAt: term?.startsAt ?? null,
    termEndsAt: term?.endsAt ?? null,
    signupCode: signupCodes.codeOf(userId) ?? null,
    signupsThisTerm: term && status !== 'INVITED' ? creators.signupsOf(userId, term) : null,
  })

  // The count belongs to this one code. A player's dashboard adds up the signups of all codes that
  // they own, so the two figures can differ.
  const codeView = ({ codeId, code, name, description, userId, active }: SignupCode) => ({
    codeId,
    code,
    name,
    description,
    attachedUserDisplayName: nameOf(userId),
    signupCount: signupCodes.countOf(code),
    active,
  })

  // Each wrapper gets the lookup that finds a record by its request key. Applications and
  // memberships keep just the key of their last change, so a repeat can't be recognised by it once
  // another request has changed the record.
  const reviewedOnce = createOnce(creators.applicationBy)
  const changedOnce = createOnce(creators.membershipBy)
  const sentOnce = createOnce(broadcasts.madeBy)
  const madeOnce = createOnce(signupCodes.madeBy)

  // Makes both review routes, which differ in the last part of the path and in the status that is
  // stored: 'accept' goes with ACCEPTED. A note that is empty after trimming is stored as
  // undefined.
  const decision = (action: 'accept' | 'reject', status: 'ACCEPTED' | 'REJECTED') =>
    route(`POST ${CREATORS}/applications/:applicationId/${action}`, { access: 'admin', body: review }, async (call) => {
      const { params, body } = call
      return applicationView(
        await reviewedOnce(call, async (requestKey) =>
          creators.decide(params.applicationId, { status, reviewNote: body.note || undefined, requestKey }),
        ),
      )
    })

  return [
    route(`GET ${CREATORS}/applications`, { access: 'admin' }, ({ query }) =>
      pageOf(creators.applications(query.get('status')), query, applicationView),
    ),
    decision('accept', 'ACCEPTED'),
    decision('reject', 'REJECTED'),

    route(`GET ${CREATORS}/memberships`, { access: 'admin' }, ({ query }) =>
      pageOf(creators.memberships(query.get('status')), query, membershipView),
    ),
    route(`POST ${CREATORS}/memberships`, { access: 'admin', body: chosen }, async (call) => {
      // Looked up outside the wrapper, so this also runs when a request is repeated.
      const player = people.find(call.body.userId)
      return membershipView(await changedOnce(call, async (requestKey) => creators.invite(player, requestKey)))
    }),
    route(`POST ${CREATORS}/memberships/add`, { access: 'admin', body: chosen }, async (call) => {
      const player = people.find(call.body.userId)
      return membershipView(await changedOnce(call, async (requestKey) => creators.add(player, requestKey)))
    }),
    route(
      `PATCH ${CREATORS}/memberships/:membershipId/signups`,
      { access: 'admin', body: z.object({ signupsThisTerm: z.int().min(0).max(1_000_000) }) },
      ({ params, body }) => membershipView(creators.correctSignups(params.membershipId, body.signupsThisTerm)),
    ),
    route(`POST ${CREATORS}/memberships/:membershipId/end`, { access: 'admin', body: z.object({}) }, ({ params }) =>
      membershipView(creators.end(params.membershipId)),
    ),
    route(
      `POST ${CREATORS}/memberships/:membershipId/renew`,
      { access: 'admin', body: z.object({}) },
      ({ params, request }) =>
        membershipView(creators.renew(params.membershipId, request.headers['idempotency-key']?.toString())),
    ),

    route(`GET ${CREATORS}/broadcast/audience`, { access: 'admin' }, () => ({ creators: broadcasts.audience() })),
    route(`POST ${CREATORS}/broadcast/test`, { access: 'admin', body: message }, ({ player, body }) =>
      broadcasts.test(player, body),
    ),
    route(`POST ${CREATORS}/broadcast`, { access: 'admin', body: message }, async (call) => {
      // Only the counts are returned. The broadcast's id, key and subject stay on the server.
      const { result } = await sentOnce(call, (requestKey) => broadcasts.send(call.body, requestKey))
      return result
    }),

    route(`GET ${CODES}`, { access: 'admin' }, () => signupCodes.all().map(codeView)),
    route(`POST ${CODES}`, { access: 'admin', body: newCode }, async (call) => {
      // Taken out of the body because the record calls its owner `userId`; otherwise the spread
      // below would store the field under both names. A missing or empty id makes a code without
      // an owner.
      const { attachedUserId, ...code } = call.body
      const userId = attachedUserId ? people.find(attachedUserId).userId : null
      // `add` refuses a code that exists. Without the wrapper, repeating a request that had
      // succeeded would meet its own code and fail with CODE_TAKEN.
      return codeView(await madeOnce(call, async (requestKey) => signupCodes.add({ ...code, userId, requestKey })))
    }),
    route(`PATCH ${CODES}/:codeId`, { access: 'admin', body: z.object({ active: z.boolean() }) }, ({ params, body }) =>
      codeView(signupCodes.setActive(params.codeId, body.active)),
    ),
  ]
}
