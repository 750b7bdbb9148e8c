import { computed, watch } from 'vue'
import { productEvents } from '../../core/analytics/product-events.ts'
import { watchPlayer } from '../../core/service/http.ts'
import { beginAttempt, makeAnew } from '../../core/session/attempts.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { useDescriptionImageApi } from '../markdown/description-images-api.ts'
import { isMentionHandle } from '../rich-text/mentions/mention.ts'
import { clearDraft, draftFor, type CommentDraft } from './comment-drafts.ts'
import type { Comment } from './comment.ts'
import { type NewComment, useCommentsApi } from './comments-api.ts'
import type { Talk } from './talk.ts'

const MAX_PICTURE_BYTES = 10 * 1024 * 1024

type CommentsApi = ReturnType<typeof useCommentsApi>

function stopReplying(draft: CommentDraft) {
  const { prefix = '' } = draft.replyTo ?? {}
  if (draft.text.startsWith(prefix)) draft.text = draft.text.slice(prefix.length)
  draft.replyTo = undefined
}

const words = ({ body, gifUrl }: NewComment | Comment) => JSON.stringify([body || '', gifUrl || ''])
const says = (comment: NewComment | Comment) => words(comment) + (comment.parentCommentId || '')

/** Posts a draft once, however often the player tries, and with the text of the last attempt. */
async function writeOnce(
  { id, isRetry }: Pick<CommentDraft, 'id' | 'isRetry'>,
  talk: Talk,
  wanted: NewComment,
): ReturnType<CommentsApi['createComment']> {
  const attempt = beginAttempt(`comment ${id}`, wanted)
  const answer = await useCommentsApi().createComment(talk.target, wanted, attempt.requestKey)
  if (answer.status !== 'ok') return answer
  const meaning = isRetry ? says : words
  if (!attempt.hasVaried || meaning(answer.data) === meaning(wanted)) {
    attempt.end()
    return answer
  }
  // Comments can't be edited. One from an earlier visit stays, as the player may have seen it since.
  const remove = async () => (!isRetry || (await talk.withdraw(answer.data)) ? 'removed' : { status: 'error' as const })
  return makeAnew([attempt], remove, () => writeOnce({ id, isRetry }, talk, wanted))
}

/** What is being written under the talk's target. */
export function useCommentComposer(talk: () => Talk, onPosted: (comment: Comment, targetId: string) => void) {
  const session = useAuthenticationStore()
  const draft = computed(() => draftFor(talk().target))
  const canPost = computed(() => {
    const { text, gifUrl, isPosting, isUploading } = draft.value
    return !isPosting && !isUploading && (text.trim() !== '' || gifUrl !== '')
  })

  // After the field was emptied, the next text is a new comment.
  watch(
    () => draft.value.text + draft.value.gifUrl,
    (content) =>
      content || Object.assign(draft.value, { id: crypto.randomUUID(), triedAfter: undefined, isRetry: false }),
  )

  // If the lost comment appears in the list, the player sees it, and the field is emptied.
  watch(
    () => talk().comments.length,
    () => {
      const { text, gifUrl, isPosting, triedAfter } = draft.value
      if (isPosting || triedAfter === undefined) return
      const wanted = says({ body: text.trim(), gifUrl })
      const isIt = (comment: Comment) =>
        comment.author.userId === session.currentUser?.userId &&
        comment.createdAt > triedAfter &&
        says(comment) === wanted
      if (talk().comments.some(isIt)) clearDraft(draft.value)
    },
  )

  async function post() {
    if (!canPost.value) return
    const own = draft.value
    const current = talk()
    const { target } = current
    const [body, gifUrl, parentCommentId] = [own.text.trim(), own.gifUrl, own.replyTo?.commentId]
    const newest = current.state.hasLoaded ? (current.comments[0]?.createdAt ?? '') : undefined
    Object.assign(own, { isPosting: true, problem: undefined, triedAfter: own.triedAfter ?? newest })
    const isSamePlayer = watchPlayer()
    const answer = await writeOnce(own, current, {
      ...(body && { body }),
      ...(gifUrl && { gifUrl }),
      ...(parentCommentId && { parentCommentId }),
    })
    if (!isSamePlayer()) return // the draft ended with the session
    if (answer.status !== 'ok') {
      const isReply = parentCommentId !== undefined
      const problem = answer.status === 'error' ? 'postError' : isReply ? 'parentGone' : 'targetGone'
      if (problem === 'parentGone') stopReplying(own)
      Object.assign(own, { isPosting: false, problem, isRetry: true })
      return
    }
    // Somebody may have gone on writing it in another tab. What stands there now is a new comment.
    const isChanged = own.text.trim() !== body || own.gifUrl !== gifUrl
    clearDraft(own, isChanged ? { text: own.text, gifUrl: own.gifUrl } : {})
    productEvents.commentPosted(target.type, { isReply: parentCommentId !== undefined, hasGif: gifUrl !== '' })
    // The player may have turned to something else meanwhile.
    if (draftFor(talk().target) === own) talk().add(answer.data)
    onPosted(answer.data, target.id)
  }

  /** Names that can be mentioned are, so that their owners hear of the answer. */
  function replyTo({ commentId, parentCommentId, author }: Comment) {
    const own = draft.value
    stopReplying(own)
    const prefix = isMentionHandle(author.displayName) ? `@${author.displayName} ` : ''
    if (!own.text.startsWith(prefix)) own.text = prefix + own.text.trimStart()
    own.replyTo = { commentId: parentCommentId ?? commentId, name: author.displayName, prefix }
  }

  async function upload(file: File) {
    const own = draft.value
    if (file.size > MAX_PICTURE_BYTES) {
      own.problem = 'gifTooLarge'
      return
    }
    Object.assign(own, { isUploading: true, problem: undefined })
    try {
      own.gifUrl = await useDescriptionImageApi().uploadDescriptionImage(file)
    } catch {
      own.problem = 'gifUploadError'
    }
    own.isUploading = false
  }

  return {
    draft,
    canPost,
    post,
    replyTo,
    cancelReply: () => stopReplying(draft.value),
    upload,
    /** An empty address takes the picture away. */
    attach: (gifUrl: string) => Object.assign(draft.value, { gifUrl, problem: undefined }),
  }
}
