import { api, authJsonConfig, optionalAuthJsonConfig, path, withRequestKey } from '../../core/service/http.ts'
import type { Page } from '../../core/service/page.ts'
import { findResult, isGone, orNull, readResult, retryOnceWhenLost } from '../../core/service/quiet.ts'
import type { Comment, CommentTarget } from './comment.ts'

export interface NewComment {
  readonly body?: string
  readonly gifUrl?: string
  readonly parentCommentId?: string
}

/** A page of comments at the top, with the number of all, replies included. */
export interface CommentPage extends Page<Comment> {
  readonly totalComments?: number
}

type CommentLike = Pick<Comment, 'liked' | 'likeCount'>

const BASES = { POST: 'posts', RATING: 'ratings', PLAYLIST: 'playlists' } as const

const commentsOf = ({ type, id }: CommentTarget) => `/api/${BASES[type]}${path`/${id}`}/comments`
const oneOf = (target: CommentTarget, commentId: string) => commentsOf(target) + path`/${commentId}`

/** The same calls for all that has comments. None of them fails: each answers a value, or null, false or a status. */
export const useCommentsApi = () => ({
  listComments: (target: CommentTarget, page = 0, size = 20) =>
    readResult(
      api.get<CommentPage>(commentsOf(target), { ...optionalAuthJsonConfig(), query: { page, size } }),
      'Error fetching comments:',
    ),
  listReplies: (target: CommentTarget, commentId: string, page = 0, size = 10) =>
    readResult(
      api.get<Page<Comment>>(`${oneOf(target, commentId)}/replies`, {
        ...optionalAuthJsonConfig(),
        query: { page, size },
      }),
      'Error fetching replies:',
    ),
  /** The service makes one comment for each `requestKey`, however often it is asked. */
  createComment: (target: CommentTarget, comment: NewComment, requestKey: string) => {
    const options = withRequestKey(authJsonConfig(), requestKey)
    return findResult(
      retryOnceWhenLost(() => api.post<Comment>(commentsOf(target), comment, options)),
      'Error creating comment:',
    )
  },
  likeComment: (target: CommentTarget, commentId: string) =>
    orNull(api.patch<CommentLike>(`${oneOf(target, commentId)}/like`, {}, authJsonConfig()), 'Error liking comment:'),
  unlikeComment: (target: CommentTarget, commentId: string) =>
    orNull(
      api.patch<CommentLike>(`${oneOf(target, commentId)}/unlike`, {}, authJsonConfig()),
      'Error unliking comment:',
    ),
  deleteComment: (target: CommentTarget, commentId: string) =>
    isGone(api.delete(oneOf(target, commentId), authJsonConfig()), 'Error deleting comment:'),
})
