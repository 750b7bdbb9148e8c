import type { Named } from '../people/named.ts'

/** Players meet to play together, or in a tournament. */
export interface Activity {
  id: string
  /** The host's own words for its address. */
  slug?: string | undefined
  hostId: string
  /** The key of the request that made it, behind its player's id. */
  requestKey?: string | undefined
  externalGameId: string
  title: string
  description: string
  /** In its description. */
  named?: readonly Named[] | undefined
  activityType: 'STANDARD' | 'TOURNAMENT'
  status: 'OPEN' | 'CLOSED' | 'ARCHIVED'
  /** In private activities, the host decides who joins. */
  privacy: 'PUBLIC' | 'PRIVATE'
  desiredMemberCount: number
  queueEnabled: boolean
  showHostStream: boolean
  /** At this time, it is archived automatically. */
  expiresAt?: string | undefined
  /** Its time was up before its host archived it. */
  isTimeUp?: true | undefined
  joinInstructionType: 'DISCORD' | 'URL' | 'IP' | 'OTHER'
  joinInstructionValue: string
  picture?: string | undefined
  questions: readonly Question[]
  createdAt: string
  /** Exists from the first match that is live or decided. Nobody can join the tournament any more. */
  bracket?: Bracket | undefined
}

interface Question {
  id: string
  prompt: string
}

/**
 * A player's membership in an activity. Players who were declined or removed keep theirs, so that they can't join
 * again.
 */
export interface Member {
  id: string
  activityId: string
  userId: string
  status: 'PENDING' | 'JOINED' | 'QUEUED' | 'REJECTED'
  /** When this status began. */
  createdAt: string
  /** The host has seen that this player really came. */
  joinVerified: boolean
  answers: readonly { questionId: string; prompt: string; answer: string }[]
}

export interface Entrant {
  id: string
  userId: string
}

/** The stored state of a tournament. Its matches are calculated from this. */
export interface Bracket {
  /** By their seeds. */
  entrants: readonly Entrant[]
  /** Entrants by the matches that they won. */
  winners: Readonly<Record<string, string>>
  liveMatches: readonly string[]
}
