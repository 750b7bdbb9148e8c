import { onScopeDispose } from 'vue'
import { productEvents } from '../../../core/analytics/product-events.ts'
import { watchPlayer } from '../../../core/service/http.ts'
import { useGuestGate } from '../../../core/session/guest-gate.ts'
import type { Post, ReactionKind } from '../post.ts'
import { usePostsApi, type ReactionResult } from '../posts-api.ts'
import { reactionStateOf, viewerReactionOf, withAnswer, withReaction, type ReactionState } from './reaction-state.ts'
import { createSendTurns } from './send-turns.ts'
import { type OwnChange, useOwnChanges } from './use-own-changes.ts'

/** In the picker one may still change one's mind. */
const PICKER_PAUSE_MS = 250

/** Goes from the first press until the service has answered the last. */
interface PostLine extends OwnChange {
  /** What the post shows. */
  wanted: ReactionKind | undefined
  confirmed: ReactionState
  waiting?: { timer: number; send: () => void } | undefined
  inFlight: number
  last: Promise<void>
}

type Via = 'heart' | 'picker'

/**
 * The reactions of one screen's posts. They show at once, on every copy of the post; the service hears of them one after
 * another, and when it refuses one the post goes back to what the service last confirmed.
 */
export function usePostReactions(posts: () => readonly Post[]) {
  const api = usePostsApi()
  const gate = useGuestGate()
  const turnOf = createSendTurns()
  const lines = useOwnChanges<PostLine>(posts, (line, record) => {
    line.confirmed = reactionStateOf(record)
    Object.assign(record, withReaction(line.confirmed, line.wanted))
  })

  function call(postId: string, wanted: ReactionKind | undefined, via: Via): Promise<ReactionResult | null> {
    if (!wanted) return api.unlikePost(postId)
    return via === 'heart' ? api.likePost(postId) : api.reactToPost(postId, wanted)
  }

  async function send(line: PostLine, wanted: ReactionKind | undefined, via: Via) {
    await turnOf(wanted ? via : 'unlike')
    const answer = line.isSamePlayer() ? await call(line.post.postId, wanted, via) : null
    if (answer) {
      line.confirmed = withAnswer(withReaction(line.confirmed, wanted), answer)
      if (wanted) productEvents.reactionAdded(wanted, via)
    }
    line.inFlight--
    if (line.inFlight > 0 || line.waiting) return // what the player chose since then stays on the screen
    end(line, answer !== null)
  }

  function begin(post: Post): PostLine {
    const confirmed = reactionStateOf(post)
    const wanted = viewerReactionOf(confirmed)
    const line = { post, isSamePlayer: watchPlayer(), wanted, confirmed, inFlight: 0, last: Promise.resolve() }
    lines.begin(line)
    return line
  }

  function end(line: PostLine, isTaken: boolean) {
    line.wanted = viewerReactionOf(line.confirmed)
    Object.assign(line.post, line.confirmed)
    lines.end(line, isTaken)
  }

  function choose(post: Post, wantedFor: (current: ReactionKind | undefined) => ReactionKind | undefined, via: Via) {
    if (!gate.requireSignIn('react')) return
    const state = reactionStateOf(post)
    const wanted = wantedFor(viewerReactionOf(state))
    const line = lines.underWay(post.postId) ?? begin(post)
    window.clearTimeout(line.waiting?.timer)
    line.waiting = undefined

    if (line.inFlight === 0 && viewerReactionOf(line.confirmed) === wanted) return end(line, false)
    line.wanted = wanted
    Object.assign(post, withReaction(state, wanted))

    const sendNow = () => {
      line.waiting = undefined
      line.inFlight++
      line.last = line.last.then(() => send(line, wanted, via))
    }
    if (via === 'heart') sendNow()
    else line.waiting = { timer: window.setTimeout(sendNow, PICKER_PAUSE_MS), send: sendNow }
  }

  onScopeDispose(() => {
    for (const { waiting } of lines.all()) {
      window.clearTimeout(waiting?.timer)
      waiting?.send()
    }
  })

  return {
    toggleLike: (post: Post) => choose(post, (current) => (current ? undefined : 'LIKE'), 'heart'),
    react: (post: Post, kind: ReactionKind) =>
      choose(post, (current) => (current === kind ? undefined : kind), 'picker'),
  }
}
