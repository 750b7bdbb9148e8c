/*
 * Lays a repost over the post before the service is asked, then writes either the answer or the
 * remembered earlier state. A list reloaded meanwhile gets the same change through `lay`, and the
 * final write goes to the newest record.
 */
import { productEvents } from '../../../core/analytics/product-events.ts'
import { watchPlayer } from '../../../core/service/http.ts'
import { useGuestGate } from '../../../core/session/guest-gate.ts'
import type { Post } from '../post.ts'
import { usePostsApi } from '../posts-api.ts'
import { createSendTurns } from './send-turns.ts'
import { type OwnChange, useOwnChanges } from './use-own-changes.ts'

interface Repost extends OwnChange {
  wanted: boolean
  before: { reposted: boolean; repostCount: number | undefined }
}

/**
 * Remembers the record's own state first, so a refusal restores what this record brought. With 3
 * reposts and `wanted` true the count becomes 4; a record that already agrees keeps its count, or
 * the change would count twice.
 */
function lay(repost: Repost, record: Post) {
  const { reposted = false, repostCount } = record
  repost.before = { reposted, repostCount }
  if (reposted === repost.wanted) return
  record.reposted = repost.wanted
  record.repostCount = Math.max(0, (repostCount ?? 0) + (repost.wanted ? 1 : -1))
}

/** The reposts of one screen's posts: they show at once, and go back when the service refuses them. */
export function usePostRepost(posts: () => readonly Post[]) {
  const api = usePostsApi()
  const gate = useGuestGate()
  const turnOf = createSendTurns()
  const reposts = useOwnChanges<Repost>(posts, lay)

  async function toggleRepost(post: Post) {
    const { postId } = post
    if (!gate.requireSignIn('repost') || reposts.underWay(postId)) return
    const { reposted = false, repostCount } = post
    const wanted = !reposted
    const repost = { post, isSamePlayer: watchPlayer(), wanted, before: { reposted, repostCount } }
    reposts.begin(repost)
    lay(repost, post)

    await turnOf(wanted ? 'repost' : 'unrepost')
    const change = wanted ? api.repostPost : api.unrepostPost
    const answer = repost.isSamePlayer() ? await change(postId) : null
    // `before` is read only after the wait, since a reload may have replaced it.
    const now = answer ?? repost.before
    Object.assign(repost.post, { reposted: now.reposted, repostCount: now.repostCount })
    if (wanted && answer?.reposted) productEvents.postReposted()
    reposts.end(repost, answer !== null)
  }

  return { toggleRepost }
}
