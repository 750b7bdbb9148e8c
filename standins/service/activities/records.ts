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
  /** Private: the host decides who joins. */
  privacy: 'PUBLIC' | 'PRIVATE'
  desiredMemberCount: number
  queueEnabled: boolean
  showHostStream: boolean
  /** It archives itself then. */
  expiresAt?: string | undefined
  /** Its time was up before its host archived it. */
  isTimeUp?: true | undefined
  joinInstructionType: 'DISCORD' | 'URL' | 'IP' | 'OTHER'
  joinInstructionValue: string
  picture?: string | undefined
  questions: readonly Question[]
  createdAt: string
  /** From the first match that is live or decided on. Nobody gets into the tournament any more. */
  bracket?: Bracket | undefined
}

interface Question {
  id: string
  prompt: string
}

/** One player's place in an activity. Who was declined or removed keeps one, and stays out. */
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

/** What has to be kept of a tournament; the matches follow from it. */
export interface Bracket {
  /** By their seeds. */
  entrants: readonly Entrant[]
  /** Entrants by the matches that they won. */
  winners: Readonly<Record<string, string>>
  liveMatches: readonly string[]
}
