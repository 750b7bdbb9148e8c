import type { NewComment } from '../../../shared/service/comments.ts'
import { ask } from '../../core/service/ask.ts'
import { findResult, isGone, orNull, retryOnceWhenLost } from '../../core/service/quiet.ts'
import { PERSON } from '../../core/service/record-needs.ts'
import type { CommentTarget } from './comment.ts'

export type { NewComment } from '../../../shared/service/comments.ts'

const BASES = { POST: 'posts', RATING: 'ratings', PLAYLIST: 'playlists' } as const

const COMMENT = { commentId: '', author: PERSON } as const
const COMMENTS = { content: [COMMENT] } as const
const LIKE = { liked: false, likeCount: 0 } as const

/** The same calls for all that has comments. None of them fails: each answers a value, or null, false or a status. */
export const useCommentsApi = () => ({
  listComments: ({ type, id }: CommentTarget, page = 0, size = 20) =>
    findResult(
      ask(`GET /api/${BASES[type]}/:id/comments`, { id, query: { page, size } }, { needs: COMMENTS }),
      'Error fetching comments:',
    ),
  listReplies: ({ type, id }: CommentTarget, commentId: string, page = 0, size = 10) =>
    findResult(
      ask(
        `GET /api/${BASES[type]}/:id/comments/:commentId/replies`,
        { id, commentId, query: { page, size } },
        { needs: COMMENTS },
      ),
      'Error fetching replies:',
    ),
  /** The service makes one comment for each `requestKey`, however often it is asked. */
  createComment: ({ type, id }: CommentTarget, body: NewComment, requestKey: string) =>
    findResult(
      retryOnceWhenLost(() =>
        ask(`POST /api/${BASES[type]}/:id/comments`, { id, body }, { requestKey, needs: COMMENT }),
      ),
      'Error creating comment:',
    ),
  likeComment: ({ type, id }: CommentTarget, commentId: string) =>
    orNull(
      retryOnceWhenLost(() =>
        ask(`PATCH /api/${BASES[type]}/:id/comments/:commentId/like`, { id, commentId, body: {} }, { needs: LIKE }),
      ),
      'Error liking comment:',
    ),
  unlikeComment: ({ type, id }: CommentTarget, commentId: string) =>
    orNull(
      retryOnceWhenLost(() =>
        ask(`PATCH /api/${BASES[type]}/:id/comments/:commentId/unlike`, { id, commentId, body: {} }, { needs: LIKE }),
      ),
      'Error unliking comment:',
    ),
  deleteComment: ({ type, id }: CommentTarget, commentId: string) =>
    isGone(
      () => ask(`DELETE /api/${BASES[type]}/:id/comments/:commentId`, { id, commentId }),
      'Error deleting comment:',
    ),
})
