/*
 * Answers the HTTP requests about activities: a schema checks the body, a finder looks up the
 * activity for the caller, the store or its roster makes the change, and a view made for that
 * caller goes back. The helpers inside activityRoutes close over one service, so the handlers
 * share its store, roster and clock. Edits put a changed copy of the activity instead of altering
 * the one that was found. Lists are first filtered, then ordered, then cut into pages. Checks come
 * before the write they protect, so a refused request leaves nothing half done.
 */
import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { defined } from '../../../shared/defined.ts'
import { readServiceTime } from '../../../shared/service-time.ts'
import { findGameById, isSameGame } from '../games/catalogue.ts'
import { createOnce } from '../http/once.ts'
import { pageOf } from '../http/paging.ts'
import { Refusal, notFound } from '../http/refusal.ts'
import { HANDLED, reply, route, sendJson, type Route } from '../http/router.ts'
import { tellMentioned } from '../notifications/mentions.ts'
import { whomNamedIn } from '../people/named.ts'
import type { Player, Viewer } from '../people/records.ts'
import { takePicture } from '../media/take-picture.ts'
import type { Service } from '../topics.ts'
import type { Activity } from './records.ts'
import { conflict } from './roster.ts'
import { activityView, hostStreamOf, memberView } from './views.ts'

const MAX_HOSTED = 12
const MAX_PICTURE_MEGABYTES = 10
/**
 * Allows 3 to 60 characters: one at each end, which can't be a hyphen, and 1 to 58 between them.
 * So "a-b" passes, while "ab" and "-ab" don't.
 */
const SLUG = /^[a-z\d][a-z\d-]{1,58}[a-z\d]$/

/**
 * The fields that a host can still change later. They carry no defaults, because PATCH uses them
 * through partial(), where a default would fill in a field that the request left out and overwrite
 * the stored value. Text is trimmed before its length is checked, so a title of spaces counts as
 * empty and is refused.
 */
const fields = z.object({
  title: z.string().trim().min(1).max(120),
  description: z.string().trim().max(4000),
  desiredMemberCount: z.int().min(2).max(150),
  joinInstructionType: z.enum(['DISCORD', 'URL', 'IP', 'OTHER']),
  joinInstructionValue: z.string().trim().min(1).max(2000),
  showHostStream: z.boolean(),
  queueEnabled: z.boolean(),
  expiresAt: z.iso
    .datetime({ local: true, offset: true })
    .transform((time) => new Date(readServiceTime(time)).toISOString()),
})
/**
 * What is added here can only be set on creation: PATCH parses with the smaller schema, which
 * drops keys it doesn't know. A changed game or privacy in a later request therefore has no
 * effect.
 */
const newActivity = fields.extend({
  externalGameId: z.string(),
  description: fields.shape.description.default(''),
  expiresAt: fields.shape.expiresAt.optional(),
  privacy: z.enum(['PUBLIC', 'PRIVATE']),
  hostParticipating: z.boolean(),
  activityType: z.enum(['STANDARD', 'TOURNAMENT']).default('STANDARD'),
  bracketSeedingMode: z.literal('ROSTER_ORDER').optional(),
  questions: z
    .array(z.object({ prompt: z.string().trim().min(1).max(500) }))
    .max(10)
    .default([]),
})
const application = z.object({
  answers: z
    .array(z.object({ questionId: z.string(), answer: z.string().trim().max(4000) }))
    .max(10)
    .default([]),
})
/** Refuses ids, because a slug that looks like one would be looked up as an id. */
const newSlug = z.object({
  slug: z
    .string()
    .regex(SLUG)
    .refine((slug) => !z.guid().safeParse(slug).success, 'Looks like an id'),
})

/** Activities without an end come last. */
const endOf = ({ expiresAt }: Activity) => (expiresAt ? Date.parse(expiresAt) : Number.MAX_VALUE)

/**
 * Both bounds are inclusive, and a missing or empty one sets no limit: 5 is within '3' and null. A
 * bound that isn't a number matches nothing, because comparisons with NaN are false.
 */
const isWithin = (value: number, least: string | null, most: string | null) =>
  (!least || value >= Number(least)) && (!most || value <= Number(most))

export function activityRoutes(service: Service): Route[] {
  const { activities, people, uploads, files, now } = service
  const { roster } = activities

  const view = (activity: Activity, viewer: Viewer) => activityView(service, activity, viewer)
  const joinedCount = (activity: Activity) => roster.listOf(activity, 'JOINED').length
  // Once there is a bracket, the entrants are fixed and no spot counts as free. With 8 wanted and
  // 5 joined, this gives 3 before the first match and 0 after it.
  const spotsLeft = (activity: Activity) => (activity.bracket ? 0 : activity.desiredMemberCount - joinedCount(activity))
  // Goes through the view's own rule, so a host who streams but doesn't show the stream here isn't
  // found by the streamingNow filter either.
  const isLive = (activity: Activity) => hostStreamOf(service, activity) !== null

  const orders: Readonly<Record<string, (a: Activity, b: Activity) => number>> = {
    OLD: (a, b) => a.createdAt.localeCompare(b.createdAt),
    EXPIRING: (a, b) => endOf(a) - endOf(b),
    POPULAR: (a, b) => joinedCount(b) - joinedCount(a),
  }

  /** Newest first, unless another order is requested. */
  const inOrder = (rows: readonly Activity[], query: URLSearchParams) =>
    rows.toSorted(orders[query.get('sort') ?? ''] ?? (() => 0))

  // Starts from what the viewer may see, so no filter can bring up a hidden activity. All
  // conditions must hold together, but one match among the comma-separated gameIds is enough.
  // Without a status in the query, only open activities are found.
  function filtered(viewer: Viewer, query: URLSearchParams) {
    const [status, privacy, gameIds] = ['status', 'privacy', 'gameIds'].map((name) => query.get(name))
    const found = activities.visibleTo(viewer).filter((activity) => {
      const { desiredMemberCount: total, externalGameId } = activity
      return (
        activity.status === (status ?? 'OPEN') &&
        (!privacy || activity.privacy === privacy) &&
        (!gameIds || gameIds.split(',').some((id) => isSameGame(id, externalGameId))) &&
        (query.get('hasDiscord') !== 'true' || activity.joinInstructionType === 'DISCORD') &&
        (query.get('streamingNow') !== 'true' || isLive(activity)) &&
        isWithin(total, query.get('minTotalPlayers'), query.get('maxTotalPlayers')) &&
        isWithin(spotsLeft(activity), query.get('minRemainingPlayers'), query.get('maxRemainingPlayers'))
      )
    })
    return inOrder(found, query)
  }

  // Lets a missing end pass, since an activity may run without one. An end at exactly the present
  // moment is already refused.
  function refusePast(expiresAt: string | undefined) {
    if (expiresAt && Date.parse(expiresAt) <= now()) throw new Refusal(400, 'PAST', 'The end must be in the future')
  }

  // On an edit, the earlier activity is passed too, so that tellMentioned has both the old and the
  // new text. On creation there is no earlier text.
  function announce(player: Player, activity: Activity, before?: Activity) {
    tellMentioned(service, player, {
      text: activity.description,
      before: before?.description,
      type: 'MENTIONED_IN_CONTENT',
      notice: 'mentionedInActivity',
      quoted: { type: 'ACTIVITY', id: activity.id },
      metadata: { targetType: 'ACTIVITY', targetId: activity.id },
    })
  }

  // The key that it hands to the callback is stored on the new activity as requestKey. A result of
  // undefined stands for a host who has reached the limit.
  const once = createOnce<Activity | undefined>(activities.madeBy)

  // Both checks run before the activity is put, so an unknown game or a past end stores nothing.
  // The roster and the mentions come afterwards, because both refer to the stored activity and its
  // id.
  async function make(host: Player, requestKey: string, body: z.infer<typeof newActivity>) {
    // Takes out what doesn't belong in the stored record as it was sent: hostParticipating becomes
    // a roster entry, bracketSeedingMode is accepted but not kept, and the questions get ids
    // below.
    const { hostParticipating, bracketSeedingMode: _, questions, ...given } = body
    if (!findGameById(body.externalGameId)) throw notFound('game')
    refusePast(body.expiresAt)
    // Questions are kept only for private activities. Each gets its own id, which the answers of
    // an application refer to as questionId.
    const activity = activities.put({
      ...given,
      named: whomNamedIn(people, body.description),
      id: randomUUID(),
      hostId: host.userId,
      requestKey,
      status: 'OPEN',
      questions: body.privacy === 'PRIVATE' ? questions.map(({ prompt }) => ({ id: randomUUID(), prompt })) : [],
      createdAt: new Date(now()).toISOString(),
    })
    roster.setHostPlaying(activity, host, hostParticipating)
    announce(host, activity)
    return activity
  }

  /** Finds the activity and the member for a request of the host. */
  function findMember(player: Player, { id, memberId }: { id: string; memberId: string }) {
    // The activity is looked up for this player first, and the member then within that activity,
    // so a member id alone isn't enough to act on somebody.
    const activity = activities.findRunning(player, id)
    return { activity, member: roster.findIn(activity, memberId) }
  }

  // The level for a player's own lists, for leaving, deleting and running the roster. Routes that
  // take in titles, slugs, pictures or applications ask for 'author' instead.
  const access = 'player'
  return [
    route('GET /api/activities', { access: 'visitor' }, ({ player, query }) =>
      pageOf(filtered(player, query), query, (activity) => view(activity, player)),
    ),
    route('GET /api/activities/hosted', { access }, ({ player, query }) =>
      pageOf(inOrder(activities.hostedBy(player), query), query, (activity) => view(activity, player)),
    ),
    route('GET /api/activities/joined', { access }, ({ player, query }) => {
      // Only a full membership counts here; players who are pending or queued don't get the
      // activity in this list.
      const joined = activities
        .visibleTo(player)
        .filter((activity) => roster.memberOf(activity, player)?.status === 'JOINED')
      return pageOf(inOrder(joined, query), query, (activity) => view(activity, player))
    }),
    route('GET /api/activities/:id', { access: 'visitor' }, ({ player, params }) =>
      view(activities.findFor(player, params.id), player),
    ),
    route('GET /api/activities/slug/:slug', { access: 'visitor' }, ({ player, params }) =>
      view(activities.findBySlugFor(player, params.slug), player),
    ),
    route('POST /api/activities', { access: 'author', body: newActivity, perMinute: 20 }, async (call) => {
      const { player, body } = call
      const activity = await once(call, async (requestKey) => {
        const running = activities.hostedBy(player).filter(({ status }) => status !== 'ARCHIVED')
        // Archived activities don't count. A host with 12 open or closed ones is refused, and can
        // make room by archiving or deleting one.
        if (running.length >= MAX_HOSTED) return undefined
        return make(player, requestKey, body)
      })
      if (activity) return reply(201, view(activity, player))
      // The client recognises the error by this text.
      sendJson(call.response, 409, 'Too Many Entities')
      // The response has already been written above, so the router gets HANDLED in place of a body
      // to send.
      return HANDLED
    }),
    route('PATCH /api/activities/:id', { access: 'author', body: fields.partial() }, ({ player, params, body }) => {
      const before = activities.findRunning(player, params.id)
      // The size can shrink only as far as the players who are already in: with 5 joined, 5 is
      // accepted and 4 is refused.
      if (body.desiredMemberCount !== undefined && body.desiredMemberCount < joinedCount(before)) {
        throw conflict('TOO_FEW', 'More players than that have joined')
      }
      // An end can be moved but not added later. It can't be taken away either, because the schema
      // has no value for "no end".
      if (body.expiresAt && !before.expiresAt) throw conflict('NOT_TIMED', 'This activity has no end')
      refusePast(body.expiresAt)
      // Falls back to the stored text, so that the named players are worked out for the
      // description that will really be stored, even if the request changes only the title.
      const { description = before.description } = body
      const named = whomNamedIn(people, description, { text: before.description, named: before.named })
      // The order of the spreads matters: the request's fields go over the stored ones, and the
      // newly found names over both.
      const activity = activities.put({ ...before, ...defined(body), named })
      announce(player, activity, before)
      return view(activity, player)
    }),
    route(
      'PATCH /api/activities/:id/status',
      { access, body: z.object({ status: z.enum(['OPEN', 'CLOSED', 'ARCHIVED']) }) },
      ({ player, params, body: { status } }) => {
        const hosted = activities.findHosted(player, params.id)
        // Asking for the status that the activity already has succeeds without a write. This comes
        // before findRunning, so a repeated request to archive is answered from here.
        if (hosted.status === status) return view(hosted, player)
        const activity = activities.findRunning(player, params.id)
        const changed = status === 'ARCHIVED' ? activities.archive(activity) : activities.put({ ...activity, status })
        return view(changed, player)
      },
    ),
    route(
      'PATCH /api/activities/:id/slug',
      { access: 'author', body: newSlug },
      ({ player, params, body: { slug } }) => {
        const activity = activities.findRunning(player, params.id)
        // Nothing is awaited between this check and the put, so no other request can take the slug
        // in between.
        if (activities.isSlugTaken(slug, activity)) throw conflict('TAKEN', 'Another activity has this address')
        return view(activities.put({ ...activity, slug }), player)
      },
    ),
    route('PATCH /api/activities/:id/image', { access: 'author' }, async ({ player, params, form }) => {
      // Looked up only for its refusal, before the upload is read and processed.
      activities.findRunning(player, params.id)
      const picture = await takePicture(uploads, player, await form(), { maxMegabytes: MAX_PICTURE_MEGABYTES })
      // Looked up again, because the activity may have been edited or archived while the upload
      // was awaited. Putting the earlier copy would undo such a change.
      const activity = activities.findRunning(player, params.id)
      const changed = activities.put({ ...activity, picture })
      // The old file goes only after the new picture is stored, so the activity never points to a
      // file that has been removed.
      await files.remove(activity.picture)
      return view(changed, player)
    }),
    route('DELETE /api/activities/:id/image', { access }, async ({ player, params }) => {
      // Leaves the picture key out of the copy, so that the put stores an activity without one.
      // The file is removed afterwards.
      const { picture, ...activity } = activities.findRunning(player, params.id)
      const changed = activities.put(activity)
      await files.remove(picture)
      return view(changed, player)
    }),
    route('DELETE /api/activities/:id', { access }, async ({ player, params }) => {
      const activity = activities.findHosted(player, params.id)
      activities.remove(activity)
      await files.remove(activity.picture)
    }),

    route(
      'POST /api/activities/:id/join',
      { access: 'author', body: application, perMinute: 30 },
      ({ player, params, body }) =>
        memberView(service, roster.join(activities.findFor(player, params.id), player, body.answers)),
    ),
    route('DELETE /api/activities/:id/membership', { access }, ({ player, params }) =>
      roster.leave(activities.findFor(player, params.id), player),
    ),
    route(
      'PATCH /api/activities/:id/host-participation',
      { access, body: z.object({ participating: z.boolean() }) },
      ({ player, params, body }) => {
        const activity = activities.findRunning(player, params.id)
        roster.setHostPlaying(activity, player, body.participating)
        // The same activity object still gives a correct view, because the joined players are read
        // from the roster anew.
        return view(activity, player)
      },
    ),
    route('GET /api/activities/:id/members', { access }, ({ player, params }) =>
      roster
        .listOf(activities.findHosted(player, params.id), 'PENDING', 'JOINED', 'QUEUED')
        .map((member) => memberView(service, member)),
    ),
    route(
      'PATCH /api/activities/:id/members/:memberId',
      { access, body: z.object({ status: z.enum(['JOINED', 'REJECTED']) }) },
      ({ player, params, body: { status } }) => {
        const { activity, member } = findMember(player, params)
        // The chosen method is called apart from its roster, so letIn and turnAway must work
        // without "this".
        const decide = status === 'JOINED' ? roster.letIn : roster.turnAway
        return memberView(service, decide(activity, member))
      },
    ),
    route(
      'PATCH /api/activities/:id/members/:memberId/swap',
      { access, body: z.object({ displacedMemberId: z.string() }) },
      ({ player, params, body }) => {
        const { activity, member } = findMember(player, params)
        // The member from the path comes first and the one who gives up the place second. Both are
        // looked up in the same activity.
        roster.swap(activity, member, roster.findIn(activity, body.displacedMemberId))
        // Reads the member again, because the one found before the swap may still show the old
        // status.
        return memberView(service, roster.findIn(activity, member.id))
      },
    ),
    route('PATCH /api/activities/:id/members/:memberId/verify', { access, body: z.object({}) }, ({ player, params }) =>
      memberView(service, roster.verify(findMember(player, params).member)),
    ),
    route('DELETE /api/activities/:id/members/:memberId', { access }, ({ player, params }) => {
      const { activity, member } = findMember(player, params)
      roster.removeMember(activity, member)
    }),
  ]
}
