/*
 * Keeps applications and memberships in two tables and moves players through the program: apply or
 * be invited, be admitted, have terms renewed or ended. Accepting, adding and joining all lead
 * through `admit`, which gives badge and code and starts a term. Whether a term has run out is
 * worked out on reading, not by a timer. `stateOf` combines both tables into the one state that a
 * player sees, and it also decides who may apply.
 */
import { randomUUID } from 'node:crypto'
import type { CreatorStatus } from '../../../shared/service/creators.ts'
import type { Store } from '../data/store.ts'
import { Refusal, notFound } from '../http/refusal.ts'
import type { Sent } from '../http/router.ts'
import type { Mailbox } from '../mail/mailbox.ts'
import { STORAGE_BYTES } from '../media/uploads.ts'
import type { Notifications } from '../notifications/notifications.ts'
import type { People } from '../people/people.ts'
import type { Player } from '../people/records.ts'
import { letters } from './letters.ts'
import type { CreatorApplication, CreatorMembership, CreatorTerm } from './records.ts'
import { sampleApplications, sampleMemberships } from './samples.ts'
import type { SignupCodes } from './signup-codes.ts'

export type Creators = ReturnType<typeof createCreators>
type NewApplication = Pick<
  CreatorApplication,
  'creatorName' | 'channels' | 'largestFollowing' | 'contentDescription' | 'requestKey'
>
type Verdict = Pick<CreatorApplication, 'reviewNote' | 'requestKey'> & { status: 'ACCEPTED' | 'REJECTED' }

interface CreatorsOptions {
  store: Store
  people: People
  signupCodes: SignupCodes
  mailbox: Mailbox
  notifications: Notifications
  now: () => number
}

const TERM_MONTHS = 3
const CREATOR_STORAGE_BYTES = 150 * 1024 ** 3
const REAPPLY_MS = 30 * 86_400_000
/**
 * Gives each state the same set of fields. Undefined ones vanish in JSON, so an ended member
 * receives just `{ state: 'ENDED' }`.
 */
const NO_DATES = { appliedAt: undefined, reapplyAt: undefined, termNumber: undefined, termEndsAt: undefined }

/** The creator program: its applications and members. The badge beside a name is independent of it. */
export function createCreators({ store, people, signupCodes, mailbox, notifications, now }: CreatorsOptions) {
  const applications = store.table<CreatorApplication>(
    'creator-applications',
    ({ applicationId }) => applicationId,
    sampleApplications,
  )
  const memberships = store.table<CreatorMembership>(
    'creator-memberships',
    ({ membershipId }) => membershipId,
    sampleMemberships,
  )
  const timestamp = () => new Date(now()).toISOString()

  /** Terms end automatically if nobody renews them. */
  function asOfNow(membership: CreatorMembership): CreatorMembership {
    // The stored row stays ACTIVE after its term has run out, so code that relies on the status
    // must read it through this function.
    const isOver = membership.status === 'ACTIVE' && Date.parse(membership.term?.endsAt ?? '') <= now()
    return isOver ? { ...membership, status: 'ENDED' } : membership
  }
  // Invitations and new terms reuse the row found here, which keeps a player to one membership.
  const membershipOf = (userId: string) =>
    memberships
      .filter((each) => each.userId === userId)
      .map(asOfNow)
      .at(0)

  function findMembership(membershipId: string) {
    const membership = memberships.get(membershipId)
    if (!membership) throw notFound('membership')
    return asOfNow(membership)
  }

  // A player without an address gets no letter, and the step that called this still goes through.
  function write(userId: string, letter: keyof typeof letters) {
    const email = people.emailOf(userId)
    if (email) mailbox.send(userId, email, letters[letter])
  }

  function startTerm(membership: CreatorMembership, requestKey?: string) {
    const end = new Date(now())
    // Months past December roll into the next year: from 15 November, month index 10 + 3 = 13
    // gives 15 February.
    end.setUTCMonth(end.getUTCMonth() + TERM_MONTHS)
    // Counts on from the last term, even an ended one: who returns after term 1 gets term 2.
    const number = (membership.term?.number ?? 0) + 1
    const term = { number, startsAt: timestamp(), endsAt: end.toISOString(), correction: 0 }
    // Replaces the earlier request key, so only the latest request can be recognised as repeated.
    return memberships.put({ ...membership, status: 'ACTIVE', term, requestKey })
  }

  const newMembership = (userId: string): CreatorMembership => ({
    membershipId: randomUUID(),
    userId,
    status: 'INVITED',
    term: null,
    createdAt: timestamp(),
  })

  /** Makes a player a member of the program, with badge, term and code. */
  function admit(userId: string, requestKey?: string) {
    const player = people.change({ userId }, { verified: true })
    signupCodes.grant(player)
    const membership = startTerm(membershipOf(userId) ?? newMembership(userId), requestKey)
    write(userId, 'welcome')
    notifications.signal(userId, 'USER_UPDATED')
    return membership
  }

  function stateOf({ userId }: Player): Sent<CreatorStatus> {
    const { status, term } = membershipOf(userId) ?? {}
    if (status === 'ACTIVE')
      return { ...NO_DATES, state: status, termNumber: term?.number ?? null, termEndsAt: term?.endsAt ?? null }
    // A player who was invited but never joined has no term that could have ended.
    if (status && (status === 'INVITED' || term)) return { ...NO_DATES, state: status }

    // Only the player's last application counts, so an old rejection doesn't hold back a newer
    // one.
    const application = applications.all().findLast((each) => each.userId === userId)
    if (!application) return { ...NO_DATES, state: 'NOT_APPLIED' }
    const { createdAt: appliedAt, reviewedAt = '' } = application
    if (application.status === 'PENDING') return { ...NO_DATES, state: 'PENDING', appliedAt }
    // A rejection on 1 March blocks until 31 March. After that the player counts as not having
    // applied, though the row remains.
    const reapplyAt = Date.parse(reviewedAt) + REAPPLY_MS
    if (application.status === 'REJECTED' && reapplyAt > now())
      return { ...NO_DATES, state: 'REJECTED', appliedAt, reapplyAt: new Date(reapplyAt).toISOString() }
    return { ...NO_DATES, state: 'NOT_APPLIED' }
  }

  /** The signups that count for this term. */
  const signupsOf = (userId: string, { startsAt, endsAt, correction }: CreatorTerm) =>
    Math.max(0, signupCodes.countFor(userId, Date.parse(startsAt), Date.parse(endsAt)) + correction)

  return {
    /** What the player can currently do: apply, join, wait and so on. */
    stateOf,
    membershipOf,
    /** The size of the player's cloud storage. */
    storageBytes: ({ userId }: Pick<Player, 'userId'>) =>
      membershipOf(userId)?.status === 'ACTIVE' ? CREATOR_STORAGE_BYTES : STORAGE_BYTES,
    signupsOf,
    // Newest first. ISO timestamps in UTC sort correctly as text. Without a status, all are
    // listed.
    applications: (status: string | null) =>
      applications
        .filter((application) => !status || application.status === status)
        .toSorted((a, b) => b.createdAt.localeCompare(a.createdAt)),
    applicationBy: (requestKey: string) => applications.find((each) => each.requestKey === requestKey),
    apply(player: Player, application: NewApplication) {
      // Refuses more than pending applications: invited, active and ended members and those still
      // waiting after a rejection are turned away too.
      if (stateOf(player).state !== 'NOT_APPLIED')
        throw new Refusal(409, 'HAS_APPLIED', 'There is an application or a membership already')
      const made = applications.put({
        ...application,
        applicationId: randomUUID(),
        userId: player.userId,
        createdAt: timestamp(),
        status: 'PENDING',
      })
      write(player.userId, 'applied')
      return made
    },
    decide(applicationId: string, verdict: Verdict) {
      const application = applications.get(applicationId)
      if (!application) throw notFound('application')
      // Keeps a second decision from sending another letter or starting another term.
      if (application.status !== 'PENDING') throw new Refusal(409, 'DECIDED', 'Somebody has decided this already')
      const { userId } = application
      if (verdict.status === 'REJECTED') write(userId, 'rejected')
      // Staff may have made the player a member meanwhile. That term continues.
      else if (membershipOf(userId)?.status !== 'ACTIVE') admit(userId)
      // The verdict is spread last so that its status and note replace those of the application.
      return applications.put({ ...application, ...verdict, reviewedAt: timestamp() })
    },

    // Filters after `asOfNow`, so a term that ran out is listed under ENDED. Broadcasts rely on
    // this to leave out former members.
    memberships: (status: string | null) =>
      memberships
        .all()
        .map(asOfNow)
        .filter((membership) => !status || membership.status === status)
        .toSorted((a, b) => b.createdAt.localeCompare(a.createdAt)),
    membershipBy: (requestKey: string) => memberships.find((each) => each.requestKey === requestKey),
    invite({ userId }: Player, requestKey: string) {
      const membership = membershipOf(userId)
      if (membership && membership.status !== 'ENDED')
        throw new Refusal(409, 'IS_MEMBER', 'They are invited or a member already')
      write(userId, 'invited')
      // A former member keeps the same row and the old term, from which the next term number
      // follows.
      return memberships.put({ ...(membership ?? newMembership(userId)), status: 'INVITED', requestKey })
    },
    add({ userId }: Player, requestKey: string) {
      // An invited player passes this check, so staff can admit them without waiting for them to
      // join.
      if (membershipOf(userId)?.status === 'ACTIVE') throw new Refusal(409, 'IS_MEMBER', 'They are a member already')
      return admit(userId, requestKey)
    },
    /** The invited player joins the program. */
    join({ userId }: Player, requestKey: string) {
      if (membershipOf(userId)?.status !== 'INVITED')
        throw new Refusal(403, 'NOT_INVITED', 'Only invited creators can join')
      return admit(userId, requestKey)
    },
    /** The key stands for the term that is renewed, so that a repeated request doesn't renew it twice. */
    renew(membershipId: string, requestKey: string | undefined) {
      const membership = findMembership(membershipId)
      // Must come before a term is started: a repeated key returns the term that it made. Without
      // a key, each call starts another term.
      if (requestKey && membership.requestKey === requestKey) return membership
      if (membership.status === 'INVITED') throw new Refusal(409, 'NOT_JOINED', 'They have not joined yet')
      // The new term runs from now, not from the end of the current one. An ended membership
      // becomes active again this way.
      return startTerm(membership, requestKey)
    },
    end(membershipId: string) {
      const membership = findMembership(membershipId)
      if (membership.status === 'ENDED') return membership
      // Moves the end of a running term to now, so that later signups fall outside it. An invited
      // player's earlier term keeps its dates.
      const term = membership.status === 'ACTIVE' && membership.term && { ...membership.term, endsAt: timestamp() }
      return memberships.put({ ...membership, status: 'ENDED', term: term || membership.term })
    },
    /** Sets the number of signups. Later ones are added to it. */
    correctSignups(membershipId: string, count: number) {
      const membership = findMembership(membershipId)
      const { userId, term } = membership
      if (!term) throw new Refusal(409, 'NO_TERM', 'They have not had a term yet')
      // Counts without the old correction, so that corrections replace each other instead of
      // adding up. With 12 counted and 500 wanted, the correction is 488, and 3 more signups then
      // make 503.
      const counted = signupsOf(userId, { ...term, correction: 0 })
      return memberships.put({ ...membership, term: { ...term, correction: count - counted } })
    },
    // Removes only the applications and the membership. The signup code isn't touched here.
    forget(player: Player) {
      applications.remove(({ userId }) => userId === player.userId)
      memberships.remove(({ userId }) => userId === player.userId)
    },
  }
}
