import { useTimeoutFn } from '@vueuse/core'
import { ref, watch } from 'vue'
import type { Post } from '../post.ts'
import { usePostsApi } from '../posts-api.ts'

const CHECK_MS = 3000
const MOST_CHECKS = 200

interface PreparationOptions {
  posts(): readonly Post[]
  update(answer: Post): void
  /** It was deleted elsewhere. */
  drop(postId: string): void
}

/** Asks about the posts that the service still prepares, until they are ready. */
export function usePreparation({ posts, update, drop }: PreparationOptions) {
  const { getPostById } = usePostsApi()
  const checks = new Map<string, number>()
  const rounds = ref(0)

  const preparing = () =>
    posts().filter(({ postId, status }) => status === 'PROCESSING' && (checks.get(postId) ?? 0) < MOST_CHECKS)

  async function check(post: Post) {
    const { postId, caption, title } = post
    checks.set(postId, (checks.get(postId) ?? 0) + 1)
    const answer = await getPostById(postId)
    if (!posts().includes(post)) return // the next check tells of its new record
    if (answer.status === 'not-found') return drop(postId)
    // If the post was edited meanwhile, its record is newer than the answer.
    const isAsAsked = post.caption === caption && post.title === title
    if (answer.status === 'ok' && isAsAsked) update(answer.data)
  }

  const nextRound = useTimeoutFn(
    async () => {
      await Promise.all(Array.from(new Set(preparing()), check))
      rounds.value += 1
    },
    CHECK_MS,
    { immediate: false },
  )
  watch([() => preparing().length > 0, rounds], ([isWaiting]) => (isWaiting ? nextRound.start() : nextRound.stop()), {
    immediate: true,
  })
}
