import { watch } from 'vue'
import { usePostsApi } from '../posts-api.ts'

/** A glance is no view. */
const SEEN_MS = 2000

/** Counts a view once the post has been looked at for a while without a break. */
export function useViewRecording(postId: () => string, isSeen: () => boolean) {
  const api = usePostsApi()
  let isRecorded = false

  watch(
    isSeen,
    (seen, _, onCleanup) => {
      if (!seen || isRecorded) return
      const timer = window.setTimeout(() => {
        isRecorded = true
        api.recordView(postId())
      }, SEEN_MS)
      onCleanup(() => window.clearTimeout(timer))
    },
    { immediate: true },
  )
}
