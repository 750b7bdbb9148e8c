import type { Rejection } from '../../../shared/service/activities.ts'
import type { Named } from '../people/named.ts'

/** Players who want to play together, or a tournament. */
export interface Activity {
  id: string
  /** The part of the activity's address that the host has chosen. */
  slug?: string | undefined
  hostId: string
  /** The host's id and the key of the request that created the activity, to recognise a repeated one. */
  requestKey?: string | undefined
  externalGameId: string
  title: string
  description: string
  /** The players whom the description names. */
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
  /** The time was up before the host archived the activity. */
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
  /** Why the host has decided against the player. Rejections from earlier versions lack it. */
  rejection?: Rejection | undefined
  /** When the member got this status. */
  createdAt: string
  /** The host has confirmed that this player took part. */
  joinVerified: boolean
  answers: readonly { questionId: string; prompt: string; answer: string }[]
}

export interface Entrant {
  id: string
  userId: string
}

/** The stored state of a tournament. Its matches are calculated from this. */
export interface Bracket {
  /** Sorted by seed. */
  entrants: readonly Entrant[]
  /** The id of the winner, by match id. */
  winners: Readonly<Record<string, string>>
  liveMatches: readonly string[]
}
