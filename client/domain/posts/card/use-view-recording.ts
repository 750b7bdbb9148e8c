import { watch } from 'vue'
import { postMemory } from '../post-memory.ts'
import { usePostsApi } from '../posts-api.ts'

/** A glance is no view. */
const SEEN_MS = 2000

/** Counts a view once the post has been looked at for a while without a break; one for each reader, wherever it shows. */
export function useViewRecording(postId: () => string, isSeen: () => boolean) {
  const api = usePostsApi()

  watch(
    isSeen,
    (seen, _, onCleanup) => {
      if (!seen) return
      const timer = window.setTimeout(() => {
        const memory = postMemory(postId())
        if (!memory.isViewCounted) api.recordView(postId())
        memory.isViewCounted = true
      }, SEEN_MS)
      onCleanup(() => window.clearTimeout(timer))
    },
    { immediate: true },
  )
}
