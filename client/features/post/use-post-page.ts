import { ref, watch } from 'vue'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import type { Post } from '../../domain/posts/post.ts'
import { usePostsApi } from '../../domain/posts/posts-api.ts'

/**
 * The post of a link, which names it by its id or by its slug. `leadOn` answers whether it has a better place than this
 * page, and goes there.
 */
export function usePostPage(idOrSlug: () => string, leadOn: (post: Post) => boolean) {
  const { findPost } = usePostsApi()
  const session = useAuthenticationStore()
  const post = ref<Post>()
  const state = ref<'loading' | 'ok' | 'not-found' | 'error'>('loading')
  /** Only the newest load counts. */
  let load = 0

  async function reload() {
    const wanted = idOrSlug()
    if (!wanted) return
    const mine = ++load
    state.value = 'loading'
    post.value = undefined
    const answer = await findPost(wanted)
    if (mine !== load) return
    if (answer.status === 'ok' && leadOn(answer.data)) return
    if (answer.status === 'ok') post.value = answer.data
    state.value = answer.status
  }
  // Whoever signs in here sees their own reactions, and what only friends may see.
  watch([idOrSlug, () => session.currentUser?.userId], reload, { immediate: true })

  return { post, state, reload }
}
