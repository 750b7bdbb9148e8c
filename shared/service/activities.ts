import type { Page, PageQuery } from './pages.ts'
import type { Person } from './people.ts'

type ActivityType = 'STANDARD' | 'TOURNAMENT'
/** Only an open one takes new members; an archived one stays as it is for good. */
export type ActivityStatus = 'OPEN' | 'CLOSED' | 'ARCHIVED'
/** Who joins a public one is in at once; a private one's host decides on each application. */
type ActivityPrivacy = 'PUBLIC' | 'PRIVATE'
export type JoinInstructionType = 'DISCORD' | 'URL' | 'IP' | 'OTHER'
export type MembershipStatus = 'PENDING' | 'JOINED' | 'QUEUED' | 'REJECTED'
/** An application was declined, or a player was removed, or replaced by somebody from the queue. */
export type Rejection = 'DECLINED' | 'REMOVED' | 'REPLACED'

interface ActivityGame {
  readonly gameId: string
  readonly gameTitle: string
  readonly coverImageLink: string | null
  readonly source?: string | null
  /** It has a page of its own. */
  readonly pathlumeEligible: boolean
}

/** A player is live on Twitch. */
export interface HostStream {
  readonly twitchLogin: string
  readonly streamTitle: string | null
  /** With "{width}" and "{height}" in it. */
  readonly thumbnailUrl: string | null
  readonly viewerCount: number
  readonly gameName: string | null
  readonly externalGameId: string | null
}

/** Players meet to play together, or in a tournament. */
export interface Activity {
  readonly id: string
  /** The host's own words for its address. */
  readonly slug: string | null
  readonly title: string
  readonly description: string | null
  readonly descriptionMentions?: readonly Person[]
  readonly activityType: ActivityType
  /** The first match of a tournament has been called: nobody gets in any more. */
  readonly hasBegun?: boolean
  readonly status: ActivityStatus
  readonly privacy: ActivityPrivacy
  /** The host included, who may run it without a spot. */
  readonly desiredMemberCount: number
  readonly joinedCount: number
  readonly queuedCount: number
  /** While it is full, players may wait for a spot. */
  readonly queueEnabled: boolean
  readonly hostParticipating: boolean
  readonly showHostStream: boolean
  readonly timed: boolean
  /** Read it with `readServiceTime`. */
  readonly expiresAt: string | null
  readonly joinInstructionType: JoinInstructionType | null
  /** Only the host and members get it. */
  readonly joinInstructionValue?: string | null
  readonly customImageLink: string | null
  readonly game: ActivityGame | null
  readonly host: Person
  /** While the host is live and shows it here. */
  readonly hostStream: HostStream | null
  readonly members: readonly Person[]
  /** What applicants answer. */
  readonly questions: readonly ActivityQuestion[]
  readonly viewerIsHost: boolean
  readonly viewerStatus: MembershipStatus | null
  readonly viewerRejection?: Rejection | null
  /** From 1. */
  readonly viewerQueuePosition: number | null
}

export interface ActivityQuestion {
  readonly id: string
  readonly prompt: string
}

/** One player's place in an activity, as its host sees it. */
export interface RosterEntry {
  readonly id: string
  readonly status: MembershipStatus
  /** Read it with `readServiceTime`. */
  readonly createdAt: string
  readonly user: Person
  /** The host has seen that this player really came. */
  readonly joinVerified: boolean
  readonly answers?: readonly { readonly questionId: string; readonly prompt: string; readonly answer: string }[]
}

export interface BracketParticipant {
  /** Its own within the bracket: no player's id. */
  readonly id: string
  readonly seedNumber: number
  /** No member any more, though still in the matches. */
  readonly hasLeft?: boolean
  readonly user: Person
}

/** The winners of matches 2m and 2m + 1 of the round before meet in match m. */
export interface BracketMatch {
  readonly id: string
  readonly roundIndex: number
  readonly matchIndex: number
  readonly status: 'WAITING' | 'READY' | 'LIVE' | 'DECIDED'
  readonly slotOne: BracketParticipant | null
  readonly slotTwo: BracketParticipant | null
  readonly winnerParticipantId: string | null
  /** One player alone, who goes on without a match. */
  readonly bye: boolean
}

interface BracketRound {
  readonly roundIndex: number
  readonly matches: readonly BracketMatch[]
}

/** A tournament in which who loses is out. Without enough players it has no rounds yet. */
export interface Bracket {
  readonly rounds: readonly BracketRound[]
  readonly roundCount: number
  readonly participantCount: number
  readonly viewerCanReportResults: boolean
  readonly champion: BracketParticipant | null
}

export type ActivitySort = 'NEW' | 'OLD' | 'EXPIRING' | 'POPULAR'

/** What is left out does not narrow the list. */
export interface ActivityFilters {
  readonly sort: ActivitySort
  readonly status?: ActivityStatus | undefined
  readonly privacy?: ActivityPrivacy | undefined
  readonly hasDiscord?: true | undefined
  readonly minTotalPlayers?: number | undefined
  readonly maxTotalPlayers?: number | undefined
  readonly minRemainingPlayers?: number | undefined
  readonly maxRemainingPlayers?: number | undefined
  readonly streamingNow?: true | undefined
}

/** What a host may change later. */
export interface ActivityFields {
  readonly title: string
  readonly description: string
  readonly desiredMemberCount: number
  readonly joinInstructionType: JoinInstructionType
  readonly joinInstructionValue: string
  readonly showHostStream: boolean
  readonly queueEnabled: boolean
  /** Write it with `writeServiceTime`. */
  readonly expiresAt: string
}

export interface NewActivity extends Omit<ActivityFields, 'description' | 'expiresAt'> {
  readonly externalGameId: string
  readonly privacy: ActivityPrivacy
  readonly hostParticipating: boolean
  readonly activityType?: ActivityType
  /** Hosts can't put the players into an order of their own yet. */
  readonly bracketSeedingMode?: 'ROSTER_ORDER'
  readonly description?: string
  readonly expiresAt?: string
  readonly questions?: readonly { readonly prompt: string }[]
}

export interface Application {
  readonly answers?: readonly { readonly questionId: string; readonly answer: string }[]
}

interface OwnListQuery extends PageQuery {
  readonly sort?: ActivitySort | undefined
}

export interface ActivityCalls {
  'GET /api/activities': {
    /** The games' ids stand between commas. */
    query: PageQuery & ActivityFilters & { gameIds?: string | undefined }
    answer: Page<Activity>
  }
  'GET /api/activities/hosted': { query: OwnListQuery; answer: Page<Activity> }
  'GET /api/activities/joined': { query: OwnListQuery; answer: Page<Activity> }
  'GET /api/activities/:id': { answer: Activity }
  'GET /api/activities/slug/:slug': { answer: Activity }
  'POST /api/activities': { body: NewActivity; answer: Activity }
  'PATCH /api/activities/:id': { body: Partial<ActivityFields>; answer: Activity }
  'PATCH /api/activities/:id/status': { body: { status: ActivityStatus }; answer: Activity }
  'PATCH /api/activities/:id/slug': { body: { slug: string }; answer: Activity }
  'PATCH /api/activities/:id/image': { form: { file: File }; answer: Activity }
  'DELETE /api/activities/:id/image': { answer: Activity }
  'DELETE /api/activities/:id': object

  /** Who is in already stays where they are, so that it may be asked again. */
  'POST /api/activities/:id/join': { body: Application; answer: Pick<RosterEntry, 'status'> }
  /** Also takes back an application, or a place in the queue. */
  'DELETE /api/activities/:id/membership': object
  'PATCH /api/activities/:id/host-participation': { body: { participating: boolean } }
  'GET /api/activities/:id/members': { answer: readonly RosterEntry[] }
  /** Who is let in while there is no spot goes to the queue: the answer tells. */
  'PATCH /api/activities/:id/members/:memberId': {
    body: { status: 'JOINED' | 'REJECTED' }
    answer: Pick<RosterEntry, 'status'>
  }
  /** The member, who waits in the queue, gets the spot of the other, who leaves for good. */
  'PATCH /api/activities/:id/members/:memberId/swap': { body: { displacedMemberId: string } }
  'PATCH /api/activities/:id/members/:memberId/verify': { body: Record<string, never> }
  'DELETE /api/activities/:id/members/:memberId': object

  /** Every change of a bracket answers the whole as it stands after it. */
  'GET /api/activities/:id/bracket': { answer: Bracket }
  'PATCH /api/activities/:id/bracket/matches/:matchId': { body: { winnerParticipantId: string }; answer: Bracket }
  'PATCH /api/activities/:id/bracket/matches/:matchId/live': { body: { live: boolean }; answer: Bracket }
  'PATCH /api/activities/:id/bracket/reset': { body: Record<string, never>; answer: Bracket }
}
