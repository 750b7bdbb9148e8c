import type { Person } from '../people/person.ts'

export type ActivityType = 'STANDARD' | 'TOURNAMENT'
/** Only an open one takes new members; an archived one stays as it is for good. */
export type ActivityStatus = 'OPEN' | 'CLOSED' | 'ARCHIVED'
/** Who joins a public one is in at once; a private one's host decides on each application. */
export type ActivityPrivacy = 'PUBLIC' | 'PRIVATE'
export type JoinInstructionType = 'DISCORD' | 'URL' | 'IP' | 'OTHER'
/** By roster order, or as the host orders the players. */
export type SeedingMode = 'ROSTER_ORDER' | 'HOST_ORDERED'
export type MembershipStatus = 'PENDING' | 'JOINED' | 'QUEUED' | 'REJECTED'

export interface ActivityGame {
  readonly gameId: string
  readonly gameTitle: string
  readonly coverImageLink: string | null
  readonly source?: string | null
  /** It has a page of its own. */
  readonly pathlumeEligible: boolean
}

/** The host is live on Twitch and shows it here. */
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
  readonly hostStream: HostStream | null
  readonly members: readonly Person[]
  /** What applicants answer. */
  readonly questions: readonly ActivityQuestion[]
  readonly viewerIsHost: boolean
  readonly viewerStatus: MembershipStatus | null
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

const ACTIVITY_ID = /^[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/i

/** An address names an activity by its id, or else by its host's own words. */
export const isActivityId = (idOrSlug: string): boolean => ACTIVITY_ID.test(idOrSlug)

const GRADIENTS = [
  'linear-gradient(150deg, #115e59, #042f2e)',
  'linear-gradient(150deg, #3f6212, #1a2e05)',
  'linear-gradient(150deg, #5b21b6, #2e1065)',
  'linear-gradient(150deg, #9d174d, #500724)',
] as const

/** What stands behind an activity without a picture: the same on every screen. */
export function activityGradient(id: string): string {
  const sum = Array.from(id).reduce((total, character) => total + character.charCodeAt(0), 0)
  return GRADIENTS[sum % GRADIENTS.length] ?? GRADIENTS[0]
}

const plainName = (name: string | null | undefined) => name?.trim().toLowerCase() ?? ''

/** Whether two games' names mean the same one; a missing name never does. */
export const namesMatch = (one: string | null | undefined, other: string | null | undefined): boolean =>
  plainName(one) !== '' && plainName(one) === plainName(other)
