/*
 * Stores comments and replies in one table and decides which of them a viewer may see. Reading for
 * a viewer goes through `isShown` and also takes the parent into account, while `get`,
 * `writtenBy`, `madeBy` and `forFigures` skip both. Every removal runs through `removeWhere`,
 * which reports the removed ids to `onRemoved`.
 */
import type { Store } from '../data/store.ts'
import { notFound } from '../http/refusal.ts'
import type { ContentReports } from '../moderation/content-reports.ts'
import type { People } from '../people/people.ts'
import type { Player, Viewer } from '../people/records.ts'
import type { Comment, CommentTarget } from './records.ts'
import { sampleComments } from './samples.ts'

export type Comments = ReturnType<typeof createComments>

/**
 * `onRemoved` is called after the comments have left the table, with the ids of all that went in
 * one step.
 */
interface CommentsOptions {
  store: Store
  people: People
  contentReports: ContentReports
  onRemoved: (commentIds: ReadonlySet<string>) => void
}

/** Comments and their replies. The caller must check whether the viewer may see what they are about. */
export function createComments({ store, people, contentReports, onRemoved }: CommentsOptions) {
  const comments = store.table<Comment>('comments', ({ commentId }) => commentId, sampleComments)

  // The author must be visible to the viewer and the comment not withheld. A visitor without an
  // account has no id, so no comment counts as their own.
  const isShown = (viewer: Viewer, { commentId, authorId }: Comment) =>
    people.maySee(viewer, authorId) &&
    !contentReports.isWithheld('COMMENT', commentId, { isOwn: viewer?.userId === authorId })

  /** The comments on a target that this viewer may see, oldest first. Replies to a hidden comment are hidden, too. */
  function shownOn(target: CommentTarget, viewer: Viewer) {
    // Looks one level up only, which is enough as long as replies never have replies; the route
    // for new comments ensures that.
    const shown = comments.filter((comment) => isOn(comment, target) && isShown(viewer, comment))
    const ids = new Set(shown.map(({ commentId }) => commentId))
    return shown
      .filter(({ parentCommentId }) => !parentCommentId || ids.has(parentCommentId))
      .toSorted((a, b) => a.createdAt.localeCompare(b.createdAt) || a.commentId.localeCompare(b.commentId))
  }

  // A missing and a hidden comment give the same error, and so does a reply whose parent is
  // either. What the comment is about is not checked here.
  function findFor(viewer: Viewer, commentId: string): Comment {
    const found = comments.get(commentId)
    if (!found || !isShown(viewer, found)) throw notFound('comment')
    if (found.parentCommentId) findFor(viewer, found.parentCommentId)
    return found
  }

  // Collects the ids before removing anything, because `onRemoved` needs them afterwards. It isn't
  // called when nothing matched.
  function removeWhere(test: (comment: Comment) => boolean) {
    const gone = new Set(comments.filter(test).map(({ commentId }) => commentId))
    comments.remove(({ commentId }) => gone.has(commentId))
    if (gone.size > 0) onRemoved(gone)
  }

  return {
    shownOn,
    findFor,
    /** For moderation: finds the comment whoever may see it. */
    get: (commentId: string) => comments.get(commentId),
    writtenBy: ({ userId }: Player) => comments.filter(({ authorId }) => authorId === userId),
    madeBy: (requestKey: string) => comments.find((comment) => comment.requestKey === requestKey),
    /** All comments, for statistics. */
    forFigures: () => comments.all(),
    add: (comment: Comment) => comments.put(comment),
    // Takes the player out first, so liking twice doesn't count twice: with likers a and b, a like
    // by b gives a and b again, and an unlike leaves a.
    setLiked({ commentId, likerIds }: Comment, { userId }: Player, isLiked: boolean) {
      const others = likerIds.filter((id) => id !== userId)
      return comments.change(commentId, { likerIds: isLiked ? [...others, userId] : others })
    },
    /** Also removes the replies. */
    remove({ commentId }: Comment) {
      removeWhere((each) => each.commentId === commentId || each.parentCommentId === commentId)
    },
    removeFrom: (target: CommentTarget) => removeWhere((comment) => isOn(comment, target)),
    // Replies by others to this player's comments go as well, since they would be left without a
    // parent.
    forget({ userId }: Player) {
      const own = new Set(comments.filter(({ authorId }) => authorId === userId).map(({ commentId }) => commentId))
      removeWhere(({ commentId, parentCommentId = '' }) => own.has(commentId) || own.has(parentCommentId))
    },
  }
}

const isOn = ({ target }: Comment, { type, id }: CommentTarget) => target.id === id && target.type === type
