import type { Page, PageQuery } from './pages.ts'
import type { Person } from './people.ts'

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

export interface NewComment {
  readonly body?: string
  readonly gifUrl?: string
  readonly parentCommentId?: string
}

/** A page of comments at the top, with the number of all, replies included. */
interface CommentPage extends Page<Comment> {
  readonly totalComments?: number
}

type CommentLike = Pick<Comment, 'liked' | 'likeCount'>

type Commented = 'posts' | 'ratings' | 'playlists'

/** The same for all that has comments. */
export interface CommentCalls
  extends
    Record<`GET /api/${Commented}/:id/comments`, { query: PageQuery; answer: CommentPage }>,
    Record<`GET /api/${Commented}/:id/comments/:commentId/replies`, { query: PageQuery; answer: Page<Comment> }>,
    Record<`POST /api/${Commented}/:id/comments`, { body: NewComment; answer: Comment }>,
    Record<
      `PATCH /api/${Commented}/:id/comments/:commentId/${'like' | 'unlike'}`,
      { body: Record<string, never>; answer: CommentLike }
    >,
    Record<`DELETE /api/${Commented}/:id/comments/:commentId`, object> {}
