import { storedList } from '../../../core/stored-list.ts'
import type { CapturePost } from './send-post.ts'

/** The text and settings of a post, with the id of its capture. */
type PostWords = Omit<CapturePost, 'item' | 'upload' | 'isPosting'> & { readonly id: string }

export const wordsOf = ({ item, caption, includeTitle, game, coverSeconds }: CapturePost): PostWords => ({
  id: item.id,
  caption,
  includeTitle,
  game,
  coverSeconds,
})

/** Stored separately for each account, until the post is published or discarded. */
export const failedPostsOf = (userId: string) =>
  storedList<PostWords>(`kestova.failed-posts.${userId}`, ({ caption }) => typeof caption === 'string')
