import type { Named } from '../people/named.ts'

const COMMENTED = ['POST', 'RATING', 'PLAYLIST'] as const

/** What a comment is about. */
export interface CommentTarget {
  type: (typeof COMMENTED)[number]
  id: string
}

export interface Comment {
  commentId: string
  target: CommentTarget
  /** Set on replies: the comment at the top that they answer. */
  parentCommentId?: string | undefined
  authorId: string
  /** The key of the request that made it, behind its player's id. */
  requestKey?: string | undefined
  createdAt: string
  body?: string | undefined
  named?: readonly Named[] | undefined
  /** The path of a GIF or picture on this service, whose address may change. */
  gif?: string | undefined
  likerIds: readonly string[]
}
