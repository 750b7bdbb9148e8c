import type { Person } from '../people/person.ts'

/** What is commented on. */
export interface CommentTarget {
  readonly type: 'POST' | 'RATING' | 'PLAYLIST'
  readonly id: string
}

/** A comment as the service sends it; what the player does to it is shown in place. */
export interface Comment {
  readonly commentId: string
  /** Replies only: the comment at the top that they answer. */
  readonly parentCommentId?: string | null
  readonly author: Person
  readonly body?: string | null
  readonly mentions?: readonly Person[]
  readonly gifUrl?: string | null
  readonly createdAt: string
  liked: boolean
  likeCount: number
  replyCount?: number
}
