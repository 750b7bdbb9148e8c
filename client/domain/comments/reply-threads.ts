import { reactive } from 'vue'
import { createPagedList } from '../../core/service/paged-list.ts'
import type { Comment, CommentTarget } from './comment.ts'
import { useCommentsApi } from './comments-api.ts'

const PAGE_SIZE = 10

export type ReplyThread = ReturnType<typeof createReplyThread>

const byAge = (a: Comment, b: Comment) =>
  a.createdAt === b.createdAt ? a.commentId.localeCompare(b.commentId) : a.createdAt < b.createdAt ? -1 : 1

/** What can be done next with the replies under a comment. */
interface ReplyStep {
  readonly text: 'repliesError' | 'viewReplies' | 'viewMoreReplies' | 'hideReplies'
  readonly count: number
  run(): unknown
}

function createReplyThread(target: CommentTarget, comment: Comment, onGone: (comment: Comment) => void) {
  const list = createPagedList({
    size: PAGE_SIZE,
    idOf: ({ commentId }: Comment) => commentId,
    async read(page, size) {
      const answer = await useCommentsApi().listReplies(target, comment.commentId, page, size)
      if (answer.status === 'not-found') onGone(comment)
      return answer
    },
  })
  const state = reactive({ isOpen: false })

  function open() {
    state.isOpen = true
    if (list.items.length === 0) void list.loadMore()
  }

  function nextStep(): ReplyStep | undefined {
    const { replyCount = 0 } = comment
    const remaining = Math.max(0, replyCount - list.items.length)
    const loadMore = () => list.loadMore()
    if (list.state.status === 'error') return { text: 'repliesError', count: 0, run: loadMore }
    if (!state.isOpen) return replyCount > 0 ? { text: 'viewReplies', count: replyCount, run: open } : undefined
    if (remaining > 0 && !list.state.isComplete) return { text: 'viewMoreReplies', count: remaining, run: loadMore }
    return { text: 'hideReplies', count: 0, run: () => (state.isOpen = false) }
  }

  return {
    state,
    /** The next replies are loading. Those that are there can be hidden while they are read again. */
    isLoading: () => list.state.status === 'loading' && !list.state.isComplete,
    /** Those that show, the oldest first. */
    shown: () => (state.isOpen ? list.items.toSorted(byAge) : []),
    nextStep,
    find: (id: string) => list.items.find(({ commentId }) => commentId === id),
    /** A reply that the player has just written. */
    add(reply: Comment) {
      list.add(reply)
      state.isOpen = true
    },
    discard: list.discard,
    /** New replies come last: while there is more to load, they come with that. */
    refresh: () => list.state.isComplete && list.refresh(),
  }
}

/** The replies under the comments of one target, one thread for each comment at the top; `onGone` hears of those deleted. */
export function useReplyThreads(target: CommentTarget, onGone: (comment: Comment) => void) {
  const threads = new Map<string, ReplyThread>()

  return {
    under(comment: Comment): ReplyThread {
      const thread = threads.get(comment.commentId) ?? createReplyThread(target, comment, onGone)
      threads.set(comment.commentId, thread)
      return thread
    },
    find: (id: string) => {
      for (const thread of threads.values()) {
        const found = thread.find(id)
        if (found) return found
      }
      return undefined
    },
    refresh: () => Promise.all(Array.from(threads.values(), (thread) => thread.refresh())),
  }
}
