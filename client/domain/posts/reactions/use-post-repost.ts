import { productEvents } from '../../../core/analytics/product-events.ts'
import { watchPlayer } from '../../../core/service/http.ts'
import { useGuestGate } from '../../../core/session/guest-gate.ts'
import type { Post } from '../post.ts'
import { usePostsApi } from '../posts-api.ts'
import { createSendTurns } from './send-turns.ts'

/** The reposts of one screen's posts: they show at once, and go back when the service refuses them. */
export function usePostRepost() {
  const api = usePostsApi()
  const gate = useGuestGate()
  const turnOf = createSendTurns()
  const underWay = new Set<string>()

  async function toggleRepost(post: Post) {
    const { postId, reposted = false, repostCount } = post
    if (!gate.requireSignIn('repost') || underWay.has(postId)) return
    underWay.add(postId)
    const isSamePlayer = watchPlayer()
    post.reposted = !reposted
    post.repostCount = Math.max(0, (repostCount ?? 0) + (reposted ? -1 : 1))

    await turnOf(reposted ? 'unrepost' : 'repost')
    const repost = reposted ? api.unrepostPost : api.repostPost
    const answer = isSamePlayer() ? await repost(postId) : null
    Object.assign(
      post,
      answer ? { reposted: answer.reposted, repostCount: answer.repostCount } : { reposted, repostCount },
    )
    if (!reposted && answer?.reposted) productEvents.postReposted()
    underWay.delete(postId)
  }

  return { toggleRepost }
}
