/*
 * Reads posts by the hashtag of the post's game and offers up to three others that have a preview
 * picture. The list is empty while there is no data, or when the game has no hashtag.
 */
import { computed } from 'vue'
import { cachedRead } from '../../../core/service/cached-read.ts'
import { unlessNull } from '../../../core/service/quiet.ts'
import { useRead } from '../../../core/service/use-read.ts'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import type { Post } from '../post.ts'
import { usePostsApi } from '../posts-api.ts'
import { postPreviewImage } from '../rules/post-rules.ts'

/**
 * More are read than shown because the filter drops some: 8 read, less the post itself and 4
 * without a picture, leave 3.
 */
const READ = 8
const SHOWN = 3

/** A few more posts of the same game, to go on with. */
export function useGamePosts(post: () => Post) {
  const session = useAuthenticationStore()
  const api = usePostsApi()
  const hashtag = () => post().game?.hashtag

  async function find(tag: string) {
    const answer = await api.getPostsByHashtag(tag, 0, READ)
    return answer.status === 'ok' ? answer.data.content : null
  }

  async function findOnce() {
    const tag = hashtag()
    return tag ? cachedRead(session.currentUser?.userId, `posts of #${tag}`, () => find(tag)) : []
  }
  const read = useRead(() => unlessNull(findOnce()), { by: hashtag })

  // The read is keyed by player and hashtag, not by post, so the post itself can only be dropped
  // here, after the cache.
  return computed(() =>
    (read.data ?? []).filter((other) => other.postId !== post().postId && postPreviewImage(other)).slice(0, SHOWN),
  )
}
