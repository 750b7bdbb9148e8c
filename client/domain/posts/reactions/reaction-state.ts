import type { Post, ReactionKind } from '../post.ts'
import type { ReactionResult } from '../posts-api.ts'

/** The fields of a post that a reaction changes. */
export type ReactionState = Pick<Post, 'liked' | 'likeCount' | 'viewerReaction' | 'reactionCounts'>

export const reactionStateOf = ({ liked, likeCount, viewerReaction, reactionCounts }: ReactionState) =>
  ({ liked, likeCount, viewerReaction, reactionCounts }) as ReactionState

/** The player's own reaction. Older posts know only whether they are liked. */
export const viewerReactionOf = ({ viewerReaction, liked }: Pick<Post, 'viewerReaction' | 'liked'>) =>
  viewerReaction ?? (liked ? 'LIKE' : undefined)

/** How the post stands once the player's reaction is `next`, as far as one can tell before the service answers. */
export function withReaction(state: ReactionState, next: ReactionKind | undefined): ReactionState {
  const before = viewerReactionOf(state)
  const counts = state.reactionCounts && { ...state.reactionCounts }
  if (counts && before) {
    const left = (counts[before] ?? 1) - 1
    if (left > 0) counts[before] = left
    else delete counts[before]
  }
  if (counts && next) counts[next] = (counts[next] ?? 0) + 1
  return {
    liked: next !== undefined,
    likeCount: Math.max(0, state.likeCount + Number(next !== undefined) - Number(before !== undefined)),
    viewerReaction: next ?? null,
    ...(counts && { reactionCounts: counts }),
  }
}

/** How the post stands after the service's answer, which may leave out the counts of each kind. */
export const withAnswer = (state: ReactionState, answer: ReactionResult): ReactionState => ({
  ...state,
  liked: answer.liked,
  likeCount: answer.likeCount,
  viewerReaction: answer.reactionType ?? null,
  ...(answer.reactionCounts && { reactionCounts: answer.reactionCounts }),
})
