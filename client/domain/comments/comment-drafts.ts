import { reactive } from 'vue'
import { onSessionEnd } from '../../core/session/teardown.ts'
import type { CommentTarget } from './comment.ts'

/** Whom the next comment answers. */
interface ReplyTo {
  /** Always the comment at the top. */
  readonly commentId: string
  readonly name: string
  /** What was put before the text for it. */
  readonly prefix: string
}

export interface CommentDraft {
  text: string
  gifUrl: string
  replyTo: ReplyTo | undefined
  isPosting: boolean
  isUploading: boolean
  /** Why the last attempt failed, as the text's name. */
  problem: 'postError' | 'gifUploadError' | 'gifTooLarge' | undefined
}

const emptyDraft = (): CommentDraft => ({
  text: '',
  gifUrl: '',
  replyTo: undefined,
  isPosting: false,
  isUploading: false,
  problem: undefined,
})

const drafts = new Map<string, CommentDraft>()

/** What was begun under a target stays with it, until it is sent or the player signs out. */
export function draftFor({ type, id }: CommentTarget): CommentDraft {
  const key = `${type}/${id}`
  const draft = drafts.get(key) ?? reactive(emptyDraft())
  drafts.set(key, draft)
  return draft
}

export const clearDraft = (draft: CommentDraft) => Object.assign(draft, emptyDraft())

onSessionEnd('comment drafts', () => {
  drafts.forEach(clearDraft)
  drafts.clear()
})
