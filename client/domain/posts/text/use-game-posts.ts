import { ref, watch } from 'vue'
import { cachedRead } from '../../../core/service/cached-read.ts'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import type { Post } from '../post.ts'
import { usePostsApi } from '../posts-api.ts'
import { postPreviewImage } from '../rules/post-rules.ts'

const READ = 8
const SHOWN = 3

/** A few more posts of the same game, to go on with. */
export function useGamePosts(post: () => Post) {
  const session = useAuthenticationStore()
  const api = usePostsApi()
  const posts = ref<readonly Post[]>([])

  async function read(hashtag: string) {
    const answer = await api.getPostsByHashtag(hashtag, 0, READ)
    return answer.status === 'ok' ? answer.data.content : undefined
  }

  watch(
    () => [post().postId, post().game?.hashtag] as const,
    async ([postId, hashtag], _, onCleanup) => {
      let isCurrent = true
      onCleanup(() => (isCurrent = false))
      posts.value = []
      if (!hashtag) return
      const found = await cachedRead(session.currentUser?.userId, `posts of #${hashtag}`, () => read(hashtag))
      if (!isCurrent || !found) return
      posts.value = found.filter((other) => other.postId !== postId && postPreviewImage(other)).slice(0, SHOWN)
    },
    { immediate: true },
  )

  return posts
}
