import { createMemory } from '../../core/session/memory.ts'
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
  /** A new id for each comment that is begun. */
  id: string
  text: string
  gifUrl: string
  replyTo: ReplyTo | undefined
  isPosting: boolean
  isUploading: boolean
  /** Why the last attempt failed, as the text's name. */
  problem: 'postError' | 'parentGone' | 'targetGone' | 'gifUploadError' | 'gifTooLarge' | undefined
  /**
   * Since an attempt to post it: the time of the newest comment before. If that attempt's answer was lost, its comment
   * is a newer one.
   */
  triedAfter: string | undefined
  /** Since the page was opened, the player has been told that it could not be posted. */
  isRetry: boolean
}

const emptyDraft = (): CommentDraft => ({
  id: crypto.randomUUID(),
  text: '',
  gifUrl: '',
  replyTo: undefined,
  isPosting: false,
  isUploading: false,
  problem: undefined,
  triedAfter: undefined,
  isRetry: false,
})

const drafts = createMemory<CommentDraft>('comment drafts', {
  start: emptyDraft,
  mustStay: ({ text, gifUrl, isPosting, isUploading }) => text !== '' || gifUrl !== '' || isPosting || isUploading,
  keeps: ({ id, text, gifUrl, replyTo, problem, triedAfter }) =>
    text || gifUrl ? { id, text, gifUrl, replyTo, problem, triedAfter } : undefined,
})

/** The unsent comment for a target. Each target has its own. */
export const draftFor = ({ type, id }: CommentTarget): CommentDraft => drafts(`${type}/${id}`)

/** Begins a new comment in its place. */
export const clearDraft = (draft: CommentDraft, begun: Partial<CommentDraft> = {}) =>
  Object.assign(draft, { ...emptyDraft(), ...begun })
