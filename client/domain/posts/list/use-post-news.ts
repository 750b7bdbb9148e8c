import { onScopeDispose } from 'vue'
import { onStreamEvent } from '../../notifications/index.ts'
import { textOf, type Metadata } from '../../notifications/metadata.ts'
import type { Post } from '../post.ts'
import { usePostsApi } from '../posts-api.ts'
import { reactionStateOf, viewerReactionOf } from '../reactions/reaction-state.ts'

const NEWS = ['POST_LIKED', 'POST_COMMENTED', 'COMMENT_REPLIED', 'MENTIONED_IN_COMMENT']

/** When the player is told of a like or a comment, the counts of the post follow. */
export function usePostNews(find: (postId: string) => Post | undefined) {
  const { getPostById } = usePostsApi()

  async function follow(metadata: Metadata) {
    const postId = textOf(metadata, 'postId')
    if (!postId || !find(postId)) return
    const answer = await getPostById(postId)
    const post = find(postId)
    if (answer.status !== 'ok' || !post) return
    const { commentCount, likerSample = post.likerSample ?? [] } = answer.data
    post.commentCount = commentCount
    // Otherwise the player's own reaction is under way, and its answer brings the counts.
    const hasSameReaction = viewerReactionOf(answer.data) === viewerReactionOf(post)
    if (hasSameReaction) Object.assign(post, { ...reactionStateOf(answer.data), likerSample })
  }

  for (const type of NEWS) onScopeDispose(onStreamEvent(type, follow))
}
