export type { Comment } from '../../../shared/service/comments.ts'

/** What is commented on. */
export interface CommentTarget {
  readonly type: 'POST' | 'RATING' | 'PLAYLIST'
  readonly id: string
}
