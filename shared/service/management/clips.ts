import type { ClipTag } from '../../clip-tags.ts'
import type { Page, PageQuery } from '../pages.ts'

/** A clip that a player has posted, as staff find it. */
export interface PublishedClip {
  readonly postId: string
  readonly title?: string | null
  readonly caption?: string | null
  readonly posterUrl?: string | null
  readonly mediaUrl?: string | null
  readonly authorDisplayName: string
  readonly authorProfilePictureUrl?: string | null
  readonly clipTags: readonly ClipTag[]
  readonly likeCount: number
  readonly createdAt: string
}

/** Which clips are wanted; `sort` is a field and a direction, such as "likeCount,desc". */
export interface ClipWish {
  readonly authorId?: string | undefined
  readonly sort?: string | undefined
  readonly tag?: ClipTag | undefined
}

export interface PublishedClipCalls {
  'GET /api/management/clips': { query: PageQuery & ClipWish; answer: Page<PublishedClip> }
  /** Answers how many clips changed. */
  'PATCH /api/management/clips/tags': {
    body: { postIds: readonly string[]; tags: readonly ClipTag[]; mode: 'ADD' | 'REMOVE' }
    answer: number
  }
  'GET /api/management/clips/:postId/download': { answer: Blob }
}
