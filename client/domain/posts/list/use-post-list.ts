import type { Comment } from '../../comments/comment.ts'
import type { Post, ReactionKind } from '../post.ts'
import { onPostDeleted } from '../posts-api.ts'
import { reactionStateOf } from '../reactions/reaction-state.ts'
import { usePostReactions } from '../reactions/use-post-reactions.ts'
import { usePostRepost } from '../reactions/use-post-repost.ts'
import { usePostNews } from './use-post-news.ts'
import { usePostNotices } from './use-post-notices.ts'
import { usePostViewers } from './use-post-viewers.ts'
import { usePreparation } from './use-preparation.ts'

interface PostListOptions {
  /** Everything that is listed: reactive records, one for all copies of a post. */
  posts(): readonly Post[]
  /** Takes a post out that its author has deleted, here or elsewhere. */
  remove(postId: string): void
  /** The screen is about this one post: its comments open without repeating it. */
  isSingle?: boolean
}

/** What readers do with a post. */
const readersPartOf = (post: Post) => {
  const { viewCount, commentCount, topComment, likerSample, reposted, repostCount } = post
  return { ...reactionStateOf(post), viewCount, commentCount, topComment, likerSample, reposted, repostCount }
}

/**
 * What players do with the posts of a screen, whoever holds the list. Records are changed in place, so that all copies of
 * a post and its viewers follow. The screen binds `events` to its cards and draws `PostListOverlays`.
 */
export function usePostList({ posts, remove, isSingle = false }: PostListOptions) {
  const viewers = usePostViewers({ posts, isSingle })
  const { toggleLike, react } = usePostReactions(posts)
  const { toggleRepost } = usePostRepost(posts)

  const onPost = (act: (post: Post) => unknown) => (postId: string) => {
    const post = viewers.find(postId)
    if (post) act(post)
  }

  /**
   * Takes over only some fields of an edit's answer: it may be older than a like that is being sent, and it lacks
   * fields that only lists have.
   */
  const update = (answer: Post) =>
    onPost((post) => Object.assign(post, { ...answer, ...readersPartOf(post) }))(answer.postId)
  function drop(postId: string) {
    remove(postId)
    viewers.closeViewOf(postId)
  }

  const countComments = (postId: string, change: number) =>
    onPost((post) => (post.commentCount = Math.max(0, post.commentCount + change)))(postId)

  /**
   * The card may show the deleted comment as the most popular one, which comes without an id, so it is compared by
   * author and text.
   */
  function forgetComment(postId: string, count: number, { author, body, parentCommentId }: Comment) {
    countComments(postId, -count)
    onPost((post) => {
      const { topComment: top } = post
      const isTop = !parentCommentId && top?.author.userId === author.userId && top.body === body
      if (isTop) post.topComment = null
    })(postId)
  }

  usePreparation({ posts, update, drop })
  usePostNews(viewers.find)
  onPostDeleted(drop)

  return {
    ...viewers,
    ...usePostNotices(viewers),
    isSingle,
    countComments,
    forgetComment,
    /** What cards and viewers ask for. */
    events: {
      toggleLike: onPost(toggleLike),
      toggleRepost: onPost(toggleRepost),
      react: ({ postId, type }: { postId: string; type: ReactionKind }) => onPost((post) => react(post, type))(postId),
      updated: update,
    },
  }
}
export type PostList = ReturnType<typeof usePostList>
