/*
 * Prepares comments for answers of the API, as a full view of one and as a short summary for a
 * card. Both depend on the viewer, the first for their like and the second for what they may see.
 */
import { mentionsIn } from '../people/named.ts'
import type { Viewer } from '../people/records.ts'
import type { Service } from '../topics.ts'
import type { Comment, CommentTarget } from './records.ts'

type Topics = Pick<Service, 'people' | 'comments' | 'url'>

/**
 * Replies have no reply count at all. For other comments it is 0 unless the caller has counted.
 */
export function commentView({ people, url }: Topics, comment: Comment, viewer: Viewer, replyCount = 0) {
  const { commentId, parentCommentId, authorId, body, named, gif, createdAt, likerIds } = comment
  return {
    commentId,
    parentCommentId,
    author: people.ownerCard(authorId),
    body,
    mentions: mentionsIn(people, body, named),
    gifUrl: gif && url + gif,
    createdAt,
    liked: viewer !== undefined && likerIds.includes(viewer.userId),
    likeCount: likerIds.length,
    replyCount: parentCommentId ? undefined : replyCount,
  }
}

/** What a card shows of the comments: their number, and the one with the most likes. */
export function talkView({ people, comments }: Topics, target: CommentTarget, viewer: Viewer) {
  const shown = comments.shownOn(target, viewer)
  // Only top comments with text qualify. Sorting keeps the order of equals, so the oldest wins a
  // tie, while the count below includes replies.
  const [top] = shown
    .filter(({ parentCommentId, body }) => !parentCommentId && body)
    .toSorted((a, b) => b.likerIds.length - a.likerIds.length)
  return {
    commentCount: shown.length,
    topComment: top ? { author: people.ownerCard(top.authorId), body: top.body } : undefined,
  }
}
