import { createPagedList } from '../../core/service/paged-list.ts'
import type { Comment, CommentTarget } from './comment.ts'
import { useCommentsApi } from './comments-api.ts'
import { useReplyThreads } from './reply-threads.ts'

export type Talk = ReturnType<typeof createTalk>

function changeReplyCount(parent: Comment, by: number) {
  parent.replyCount = Math.max(0, (parent.replyCount ?? 0) + by)
}

/**
 * The comments on one target, as loaded once. For a reload or another target, a new `Talk` is created, so that late
 * answers only change the one that they belong to.
 */
export function createTalk(target: CommentTarget) {
  const api = useCommentsApi()
  const threads = useReplyThreads(target, forget)
  const list = createPagedList({
    idOf: ({ commentId }: Comment) => commentId,
    async read(page, size) {
      await Promise.all(deletions)
      const answer = await api.listComments(target, page, size)
      if (answer.status !== 'ok') return answer
      const { content, page: place, totalComments } = answer.data
      if (!place || totalComments === undefined) return answer
      return { status: 'ok', data: { content: content.map(meet), page: { ...place, totalElements: totalComments } } }
    },
  })
  const liking = new Set<string>()
  /** Until the service has answered them, its counts may still have what they delete. */
  const deletions = new Set<Promise<unknown>>()

  const findAtTop = (id: string | null | undefined) => list.items.find(({ commentId }) => commentId === id)
  const find = (id: string) => findAtTop(id) ?? threads.find(id)
  /** A comment that is read again keeps its record, because the thread under it counts its replies there. */
  const meet = (comment: Comment): Comment => Object.assign(findAtTop(comment.commentId) ?? comment, comment)

  /** Shows what others have written since. */
  const refresh = () => list.state.hasLoaded && Promise.all([list.refresh(), threads.refresh()])
  /** An answer that is on its way may not have what the player has just changed. */
  const refreshIfReading = () => list.state.status === 'loading' && void refresh()

  /** Changes the total, which includes replies that aren't in the list. */
  function changeCount(by: number) {
    if (list.state.total !== undefined) list.state.total = Math.max(0, list.state.total + by)
  }

  /** Somebody else has deleted it, and its replies with it. */
  function forget({ commentId, replyCount = 0 }: Comment) {
    if (list.remove(commentId) >= 0) changeCount(-replyCount)
  }

  async function toggleLike(id: string) {
    const comment = find(id)
    if (!comment || liking.has(id)) return
    const { liked, likeCount } = comment
    liking.add(id)
    Object.assign(comment, { liked: !liked, likeCount: likeCount + (liked ? -1 : 1) })
    const answer = await (liked ? api.unlikeComment(target, id) : api.likeComment(target, id))
    liking.delete(id)
    const result = answer ?? { liked, likeCount }
    // It may have been read again meanwhile.
    Object.assign(find(id) ?? comment, { liked: result.liked, likeCount: result.likeCount })
    refreshIfReading()
  }

  /** Deletes a comment. Returns how many were deleted, replies included; 0 when the service refuses. */
  async function discard(comment: Comment): Promise<number> {
    const { commentId } = comment
    const parent = findAtTop(comment.parentCommentId)
    const count = 1 + (comment.replyCount ?? 0)
    const unlisted = parent ? count : count - 1
    const deletion = api.deleteComment(target, commentId)
    deletions.add(deletion)
    changeCount(-unlisted)
    if (parent) changeReplyCount(parent, -1)
    const discarding = (parent ? threads.under(parent) : list).discard(commentId, deletion)
    refreshIfReading()
    const isDeleted = await discarding
    deletions.delete(deletion)
    if (isDeleted) return count
    changeCount(unlisted)
    if (parent) changeReplyCount(parent, 1)
    return 0
  }

  return {
    target,
    comments: list.items,
    state: list.state,
    /** Undefined until the service has answered. */
    count: () => list.state.total ?? (list.state.hasLoaded ? list.items.length : undefined),
    loadMore: list.loadMore,
    refresh,
    repliesTo: threads.under,
    toggleLike,
    discard,
    /**
     * Deletes a comment that was posted although its answer was lost, so that the player doesn't know of it. It may be
     * in the list by now.
     */
    withdraw: async (comment: Comment) =>
      find(comment.commentId) ? (await discard(comment)) > 0 : api.deleteComment(target, comment.commentId),
    /** A comment that the player has just written. */
    add(comment: Comment) {
      const parent = findAtTop(comment.parentCommentId)
      if (parent) {
        threads.under(parent).add(comment)
        changeReplyCount(parent, 1)
        changeCount(1)
      } else list.add(comment)
      refreshIfReading()
    },
  }
}
