/*
 * Turns stored activities, members and brackets into the objects that the API sends. What an
 * activity shows depends on the viewer, who may also be a visitor without an account. Members are
 * read from the roster on each call, so a view shows its state at that moment, and nothing is
 * changed here. Most absent values go out as null, so that the fields stay present.
 */
import { writeServiceTime } from '../../../shared/service-time.ts'
import { findGameById } from '../games/catalogue.ts'
import { gamePicture } from '../games/views.ts'
import { mentionsIn } from '../people/named.ts'
import type { Viewer } from '../people/records.ts'
import type { Service } from '../topics.ts'
import { nameOfMatch, roundsOf, takesResults } from './bracket.ts'
import type { Activity, Bracket, Entrant, Member } from './records.ts'

type Topics = Pick<Service, 'activities' | 'files' | 'liveStreams' | 'people'>

/**
 * Fills in for a player without a card, because a bracket keeps its entrants even when the account
 * behind one is gone.
 */
const DELETED_PLAYER = { displayName: 'Deleted player', profilePictureLink: null, staff: false, verified: false }

const timeView = (time: string) => writeServiceTime(new Date(time))

/**
 * Gives null for a game that the catalogue doesn't know, so the activity can still be shown.
 */
function gameOf({ files }: Topics, { externalGameId }: Activity) {
  const game = findGameById(externalGameId)
  return game
    ? {
        gameId: externalGameId,
        gameTitle: game.name,
        coverImageLink: gamePicture(files, game) ?? null,
        source: game.source,
        pathlumeEligible: game.picture !== undefined,
      }
    : null
}

/** Without a stored reason, this assumes that a player was removed, or declined where players apply. */
function rejectionOf(member: Member | undefined, { privacy }: Activity) {
  // Also covers viewers who aren't members. A stored reason wins; without one, a rejection gives
  // DECLINED in a private activity and REMOVED in a public one.
  if (member?.status !== 'REJECTED') return null
  return member.rejection ?? (privacy === 'PRIVATE' ? 'DECLINED' : 'REMOVED')
}

/** The host's stream, if they are streaming and want to show it here. */
export function hostStreamOf({ liveStreams }: Topics, { hostId, showHostStream }: Activity) {
  // The host's choice is checked first, so a hidden stream looks the same as none.
  const live = showHostStream && liveStreams.get(hostId)
  if (!live) return null
  const { streamer: _, ...stream } = liveStreams.view(live)
  return stream
}

export function activityView(topics: Topics, activity: Activity, viewer: Viewer) {
  const { activities, files, people } = topics
  const { id, hostId, description, expiresAt, picture } = activity
  const joined = activities.roster.listOf(activity, 'JOINED')
  const queued = activities.roster.listOf(activity, 'QUEUED')
  // Must be the same object that listOf returns, because indexOf compares by identity when it
  // works out the queue position. The first in the queue gets 0 + 1 = 1.
  const own = activities.roster.memberOf(activity, viewer)
  // A visitor has no userId, so this is false for them. Only the host and joined members get the
  // join instructions; everybody else gets null, while the type stays visible.
  const isHost = viewer?.userId === hostId
  // The count covers everybody who has joined, but the member list leaves out those whom the
  // viewer may not see. With 8 joined and one of them hidden, joinedCount is 8 and members has 7
  // entries.
  return {
    id,
    slug: activity.slug ?? null,
    title: activity.title,
    description: description || null,
    descriptionMentions: mentionsIn(people, description, activity.named),
    activityType: activity.activityType,
    hasBegun: activity.bracket !== undefined,
    status: activity.status,
    privacy: activity.privacy,
    desiredMemberCount: activity.desiredMemberCount,
    joinedCount: joined.length,
    queuedCount: queued.length,
    queueEnabled: activity.queueEnabled,
    hostParticipating: joined.some(({ userId }) => userId === hostId),
    showHostStream: activity.showHostStream,
    timed: expiresAt !== undefined,
    expiresAt: expiresAt ? timeView(expiresAt) : null,
    joinInstructionType: activity.joinInstructionType,
    joinInstructionValue: isHost || own?.status === 'JOINED' ? activity.joinInstructionValue : null,
    customImageLink: picture ? files.address(picture) : null,
    game: gameOf(topics, activity),
    host: people.ownerCard(hostId),
    hostStream: hostStreamOf(topics, activity),
    members: joined.filter(({ userId }) => people.maySee(viewer, userId)).map(({ userId }) => people.ownerCard(userId)),
    questions: activity.questions,
    viewerIsHost: isHost,
    viewerStatus: own?.status ?? null,
    viewerRejection: rejectionOf(own, activity),
    viewerQueuePosition: own?.status === 'QUEUED' ? queued.indexOf(own) + 1 : null,
  }
}

export const memberView = ({ people }: Topics, { id, status, createdAt, userId, joinVerified, answers }: Member) => ({
  id,
  status,
  createdAt: timeView(createdAt),
  user: people.ownerCard(userId),
  joinVerified,
  answers,
})

/** Until the first match, the bracket is made from the present members. */
export const bracketOf = ({ activities }: Topics, activity: Activity): Bracket =>
  activity.bracket ?? {
    entrants: activities.roster.listOf(activity, 'JOINED').map(({ id, userId }) => ({ id, userId })),
    winners: {},
    liveMatches: [],
  }

export function bracketView(topics: Topics, activity: Activity, viewer: Viewer) {
  const bracket = bracketOf(topics, activity)
  const rounds = roundsOf(bracket)
  // Entrants carry the ids of their memberships, so an entrant whose id is no longer among the
  // joined members has left. The bracket still shows them.
  const joined = new Set(topics.activities.roster.listOf(activity, 'JOINED').map(({ id }) => id))
  // An open slot gives null. The seed is the entrant's place in the bracket's list, counted from
  // 1.
  const entrantView = (entrant: Entrant | null | undefined) =>
    entrant
      ? {
          id: entrant.id,
          seedNumber: bracket.entrants.findIndex(({ id }) => id === entrant.id) + 1,
          hasLeft: !joined.has(entrant.id),
          user: topics.people.card(entrant.userId) ?? { userId: entrant.userId, ...DELETED_PLAYER },
        }
      : null
  // The champion is the winner of the first match in the last round, and stays null until that
  // match is decided or if there are no rounds.
  return {
    rounds: rounds.map((matches, roundIndex) => ({
      roundIndex,
      matches: matches.map((match) => {
        // Takes out the slots and the winner, which are sent in another form. The match's own id
        // is among the remaining fields, and the name from nameOfMatch replaces it because it
        // comes after the spread.
        const { slots, winner, ...fields } = match
        return {
          ...fields,
          id: nameOfMatch(match),
          slotOne: entrantView(slots[0]),
          slotTwo: entrantView(slots[1]),
          winnerParticipantId: winner?.id ?? null,
        }
      }),
    })),
    roundCount: rounds.length,
    participantCount: bracket.entrants.length,
    viewerCanReportResults: viewer?.userId === activity.hostId && takesResults(activity),
    champion: entrantView(rounds.at(-1)?.[0]?.winner),
  }
}
