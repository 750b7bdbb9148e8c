/*
 * Keeps the membership records of all activities and moves them between applying, queueing, having
 * joined and being rejected. Callers pass in the activity, whose status, bracket, size and queue
 * setting decide what is allowed; the roster itself neither loads nor stores activities. Changes
 * of status run through `move` and `put`, which store the record and then signal open pages, while
 * `tell` sends the lasting notifications. A rejected player's record stays and blocks joining,
 * whereas leaving deletes it.
 */
import { randomUUID } from 'node:crypto'
import type { Rejection } from '../../../shared/service/activities.ts'
import type { Store } from '../data/store.ts'
import { Refusal, forbidden, notFound } from '../http/refusal.ts'
import type { Notifications } from '../notifications/notifications.ts'
import type { Player, Viewer } from '../people/records.ts'
import type { NoticeName } from '../texts/notice-texts.ts'
import type { Activity, Member } from './records.ts'
import { sampleMembers } from './samples.ts'

type Answers = readonly { questionId: string; answer: string }[]

export const conflict = (code: string, message: string) => new Refusal(409, code, message)

interface RosterOptions {
  store: Store
  notifications: Notifications
  now: () => number
}

/** A notification about a player. The host gets one a day for each player. */
interface AboutPlayer {
  values: { name: string }
  causedBy: string
  oncePerDay: string
}

/**
 * The status is checked first, so a closed tournament that has also begun reports `NOT_OPEN`.
 */
function refuseUnlessOpen({ status, bracket }: Activity) {
  if (status !== 'OPEN') throw conflict('NOT_OPEN', 'This activity takes nobody in now')
  if (bracket) throw conflict('BEGUN', 'This tournament has begun')
}

/**
 * Goes by the activity's questions, so answers to unknown questions are dropped and an empty
 * answer counts as missing. The prompt is stored along with the answer, which therefore stays
 * readable if the host rewrites the question.
 */
function answered({ questions }: Activity, answers: Answers): Member['answers'] {
  return questions.map(({ id, prompt }) => {
    const answer = answers.find(({ questionId }) => questionId === id)?.answer
    if (!answer) throw new Refusal(400, 'UNANSWERED', 'Every question needs an answer')
    return { questionId: id, prompt, answer }
  })
}

/**
 * Who has joined, is queued or has applied, and the notifications about that. Requests that are repeated, because their
 * answer was lost, change nothing and return the present state.
 */
export function createRoster({ store, notifications, now }: RosterOptions) {
  const members = store.table<Member>('activity-members', ({ id }) => id, sampleMembers)
  const timestamp = () => new Date(now()).toISOString()

  /** Those who have been there longest come first. */
  const listOf = ({ id }: Activity, ...statuses: readonly Member['status'][]) =>
    members
      .filter(({ activityId, status }) => activityId === id && statuses.includes(status))
      .toSorted((a, b) => a.createdAt.localeCompare(b.createdAt))

  // Finds rejected members too, which `join` needs to keep them out. A visitor without an account
  // matches no record.
  const memberOf = ({ id }: Activity, viewer: Viewer) =>
    members.find(({ activityId, userId }) => activityId === id && userId === viewer?.userId)

  // The activity is compared as well, so that a member's id from another activity can't be used
  // here. An unknown id fails the same comparison.
  function findIn({ id }: Activity, memberId: string) {
    const member = members.get(memberId)
    if (member?.activityId !== id) throw notFound('member')
    return member
  }

  // Applicants and queued players take no spot. A host who plays does, being a joined member.
  const isFull = (activity: Activity) => listOf(activity, 'JOINED').length >= activity.desiredMemberCount

  /** As long as there is a queue, new players have to join it. */
  const hasToWait = (activity: Activity) =>
    isFull(activity) || (activity.queueEnabled && listOf(activity, 'QUEUED').length > 0)

  /** Tells open pages to load the activity again: those of the host, and by default those of players who want to join. */
  function signalChange(activity: Activity, statuses: readonly Member['status'][] = ['QUEUED', 'PENDING']) {
    const others = listOf(activity, ...statuses).map(({ userId }) => userId)
    // The set keeps a host who is also a member from being signalled twice.
    for (const userId of new Set([activity.hostId, ...others])) {
      notifications.signal(userId, 'ACTIVITY_ROSTER_CHANGED', { activityId: activity.id })
    }
  }

  // Stores before signalling, so that a page that loads the activity again finds the new state.
  function put(activity: Activity, member: Member) {
    members.put(member)
    signalChange(activity)
    return member
  }
  // The new time puts the member last among those with the new status: an applicant accepted into
  // the queue stands behind everybody already there, however early the application was.
  const move = (activity: Activity, member: Member, status: Member['status']) =>
    put(activity, { ...member, status, createdAt: timestamp(), joinVerified: false })

  const reject = (activity: Activity, member: Member, rejection: Rejection) =>
    move(activity, { ...member, rejection }, 'REJECTED')

  function remove(activity: Activity, member: Member) {
    members.remove(({ id }) => id === member.id)
    signalChange(activity)
  }

  function tell(userId: string, type: string, activity: Activity, notice: NoticeName, player?: AboutPlayer) {
    const metadata = { activityId: activity.id }
    const quoted = { type: 'ACTIVITY', id: activity.id } as const
    notifications.notify(userId, { type, notice, body: activity.title, metadata, quoted, ...player })
  }

  /** Only once a day for each player, because a player may leave and join again many times. */
  const tellHost = (type: string, activity: Activity, { userId, displayName: name }: Player, notice: NoticeName) =>
    tell(activity.hostId, type, activity, notice, { values: { name }, causedBy: userId, oncePerDay: activity.id })

  function add(activity: Activity, { userId }: Player, fields: Pick<Member, 'status'> & Partial<Member>) {
    // `fields` comes last so that it can replace the defaults, such as the answers of an applicant
    // or `joinVerified` for the host.
    return put(activity, {
      id: randomUUID(),
      activityId: activity.id,
      userId,
      createdAt: timestamp(),
      joinVerified: false,
      answers: [],
      ...fields,
    })
  }

  function join(activity: Activity, player: Player, answers: Answers): Member {
    // Existing members are handled before any check of the activity, so a repeated request still
    // gets its answer when the activity has since filled up or closed.
    const known = memberOf(activity, player)
    if (known?.status === 'REJECTED') throw forbidden('The host has decided against it')
    if (known) return known
    if (activity.hostId === player.userId) throw conflict('HOST', 'The host takes a spot in another way')
    refuseUnlessOpen(activity)
    // Must be determined before the player is added, who would otherwise count too. With 4 spots,
    // 3 joined and 1 queued, a newcomer waits although a spot is free, so that nobody overtakes
    // the queue.
    const waits = hasToWait(activity)
    if (waits && !activity.queueEnabled) throw conflict('FULL', 'This activity is full')
    // Applications are accepted while the activity is full, provided that it has a queue. Without
    // one, the check above has already refused them.
    if (activity.privacy === 'PRIVATE') {
      const applicant = add(activity, player, { status: 'PENDING', answers: answered(activity, answers) })
      tellHost('ACTIVITY_APPLICATION_RECEIVED', activity, player, 'activityApplied')
      return applicant
    }
    const member = add(activity, player, { status: waits ? 'QUEUED' : 'JOINED' })
    if (waits) tellHost('ACTIVITY_QUEUE_JOINED', activity, player, 'activityQueued')
    else tellHost('ACTIVITY_MEMBER_JOINED', activity, player, 'activityJoined')
    return member
  }

  /** Lets in an applicant or somebody from the queue. If the activity is full, an applicant joins the queue. */
  function letIn(activity: Activity, member: Member): Member {
    // A repeated acceptance returns here, before the check for an open activity could refuse it
    // and without a second notification.
    if (member.status === 'JOINED') return member
    if (member.status === 'REJECTED') throw conflict('REJECTED', 'This player was declined')
    refuseUnlessOpen(activity)
    const wasQueued = member.status === 'QUEUED'
    if (isFull(activity)) {
      // Nothing changes for a queued player while the activity is full; moving the record would
      // renew its time and cost the player their place.
      if (wasQueued) return member
      tell(member.userId, 'ACTIVITY_APPLICATION_ACCEPTED', activity, 'acceptedToQueue')
      return move(activity, member, 'QUEUED')
    }
    if (wasQueued) tell(member.userId, 'ACTIVITY_QUEUE_PROMOTED', activity, 'gotSpot')
    else tell(member.userId, 'ACTIVITY_APPLICATION_ACCEPTED', activity, 'applicationAccepted')
    return move(activity, member, 'JOINED')
  }

  function turnAway(activity: Activity, member: Member): Member {
    // Covers applicants and queued players. Those who have joined must go through `removeMember`,
    // so that they get the fitting notification.
    if (member.status === 'REJECTED') return member
    if (member.status === 'JOINED') throw conflict('JOINED', 'This player has joined')
    const wasQueued = member.status === 'QUEUED'
    if (wasQueued) tell(member.userId, 'ACTIVITY_QUEUE_DECLINED', activity, 'lostPlaceInQueue')
    else tell(member.userId, 'ACTIVITY_APPLICATION_DECLINED', activity, 'applicationDeclined')
    // Someone from the queue had already been accepted or needed no approval, so the rejection is
    // recorded as a removal rather than a declined application.
    return reject(activity, member, wasQueued ? 'REMOVED' : 'DECLINED')
  }

  function removeMember(activity: Activity, member: Member, rejection: Rejection = 'REMOVED') {
    if (member.userId === activity.hostId) throw conflict('HOST', 'The host stays')
    // A repeated removal keeps the first reason and tells the player nothing new.
    if (member.status === 'REJECTED') return
    tell(member.userId, 'ACTIVITY_MEMBER_REMOVED', activity, 'removedFromActivity')
    reject(activity, member, rejection)
  }

  return {
    listOf,
    memberOf,
    findIn,
    signalChange,
    join,
    letIn,
    turnAway,
    removeMember,
    leave(activity: Activity, player: Player) {
      const member = memberOf(activity, player)
      if (!member) throw notFound('member')
      // Deleting a rejected record would let the player join again, so leaving is refused.
      if (member.status === 'REJECTED') throw forbidden('The host has decided')
      remove(activity, member)
    },
    /** Gives the spot of the displaced player to the queued one. */
    swap(activity: Activity, queued: Member, displaced: Member) {
      // This is the state after a successful swap, so a repeated request ends here.
      if (queued.status === 'JOINED' && displaced.status === 'REJECTED') return
      refuseUnlessOpen(activity)
      // Both are checked before either is changed, so that nobody loses a spot to a player who has
      // left the queue.
      if (queued.status !== 'QUEUED' || displaced.status !== 'JOINED') {
        throw conflict('NOT_NOW', 'One of them is not there any more')
      }
      // The removal has to come first: in a full activity, `letIn` would leave the queued player
      // waiting.
      removeMember(activity, displaced, 'REPLACED')
      letIn(activity, queued)
    },
    verify(member: Member) {
      if (member.status !== 'JOINED') throw conflict('NOT_JOINED', 'This player has not joined')
      return members.put({ ...member, joinVerified: true })
    },
    /** Whether the host plays, too, or only organises the activity. */
    setHostPlaying(activity: Activity, host: Player, isPlaying: boolean) {
      const member = memberOf(activity, host)
      // Nothing to do if the host already has the wanted role, even in an activity that is closed
      // or has begun.
      if (isPlaying === (member !== undefined)) return
      refuseUnlessOpen(activity)
      if (member) remove(activity, member)
      else if (isFull(activity)) throw conflict('FULL', 'This activity is full')
      else add(activity, host, { status: 'JOINED', joinVerified: true })
    },
    // Rejected players hear nothing, nor does a host who plays.
    tellAll(activity: Activity, type: string, notice: NoticeName) {
      for (const { userId } of listOf(activity, 'JOINED', 'QUEUED', 'PENDING')) {
        if (userId !== activity.hostId) tell(userId, type, activity, notice)
      }
    },
    forgetActivity: ({ id }: Activity) => members.remove(({ activityId }) => activityId === id),
    // Removes the record whatever its status, including a rejection, which `leave` would refuse.
    forget(activity: Activity, player: Player) {
      const member = memberOf(activity, player)
      if (member) remove(activity, member)
    },
  }
}
