import type { Comment } from '../../../shared/service/comments.ts'

export type { Comment } from '../../../shared/service/comments.ts'

/** What is commented on. */
export interface CommentTarget {
  readonly type: 'POST' | 'RATING' | 'PLAYLIST'
  readonly id: string
}

/** What players read when that is no longer there. */
export const GONE_TEXTS = {
  POST: 'social.postPage.notFound',
  RATING: 'social.reviewPage.notFound',
  PLAYLIST: 'social.comments.playlistGone',
} as const

/** Told of a deletion once it is done: of what, how much went with the replies, and the comment itself. */
export type CommentDeleted = (targetId: string, count: number, comment: Comment) => void
