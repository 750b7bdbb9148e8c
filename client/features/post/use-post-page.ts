import { useTimeoutFn } from '@vueuse/core'
import { computed, ref, watch } from 'vue'
import type { Post } from '../../domain/posts/post.ts'
import { usePostsApi } from '../../domain/posts/posts-api.ts'

const CHECK_MS = 3000
const UUID = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i

/** The post of a link, which names it by its id or by its slug. */
export function usePostPage(idOrSlug: () => string) {
  const { getPostById, getPostBySlug } = usePostsApi()
  const post = ref<Post>()
  const state = ref<'loading' | 'ok' | 'not-found' | 'error'>('loading')
  const areCommentsOpen = ref(false)
  /** The picture or film that fills the window. */
  const openSlide = ref<number>()
  /** Only the newest load counts. */
  let load = 0

  const read = () => (UUID.test(idOrSlug()) ? getPostById(idOrSlug()) : getPostBySlug(idOrSlug()))

  async function reload() {
    if (!idOrSlug()) return
    load += 1
    const mine = load
    state.value = 'loading'
    areCommentsOpen.value = false
    openSlide.value = undefined
    const answer = await read()
    if (mine !== load) return
    post.value = answer.status === 'ok' ? answer.data : undefined
    state.value = answer.status
  }
  watch(idOrSlug, reload, { immediate: true })

  const checks = ref(0)
  const isProcessing = computed(() => state.value === 'ok' && post.value?.status === 'PROCESSING')
  const nextCheck = useTimeoutFn(
    async () => {
      const mine = load
      const answer = await read()
      if (mine === load && isProcessing.value && answer.status === 'ok') post.value = answer.data
      checks.value += 1
    },
    CHECK_MS,
    { immediate: false },
  )
  watch([isProcessing, checks], () => (isProcessing.value ? nextCheck.start() : nextCheck.stop()))

  function countComments(postId: string, change: number) {
    if (post.value?.postId === postId) post.value.commentCount = Math.max(0, post.value.commentCount + change)
  }

  return { post, state, areCommentsOpen, openSlide, reload, countComments }
}
