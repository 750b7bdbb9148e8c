import { storedList } from '../../../core/stored-list.ts'
import type { CapturePost } from './send-post.ts'

/** What was written of a post, by the id of its capture. */
type PostWords = Omit<CapturePost, 'item' | 'upload' | 'isPosting'> & { readonly id: string }

export const wordsOf = ({ item, caption, includeTitle, game, coverSeconds }: CapturePost): PostWords => ({
  id: item.id,
  caption,
  includeTitle,
  game,
  coverSeconds,
})

/** Each player's under their own account, until the post is made or given up. */
export const failedPostsOf = (userId: string) =>
  storedList<PostWords>(`kestova.failed-posts.${userId}`, ({ caption }) => typeof caption === 'string')
