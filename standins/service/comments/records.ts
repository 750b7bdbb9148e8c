import type { Named } from '../people/named.ts'

const COMMENTED = ['POST', 'RATING', 'PLAYLIST'] as const

/** What the comment is about. */
export interface CommentTarget {
  type: (typeof COMMENTED)[number]
  id: string
}

export interface Comment {
  commentId: string
  target: CommentTarget
  /** Only set for replies: the id of the comment that they belong to. */
  parentCommentId?: string | undefined
  authorId: string
  /** The author's id and the key of the request that created the comment, to recognise a repeated one. */
  requestKey?: string | undefined
  createdAt: string
  body?: string | undefined
  named?: readonly Named[] | undefined
  /** The path of a GIF or picture on this service, whose address may change. */
  gif?: string | undefined
  likerIds: readonly string[]
}
