import { computed, ref } from 'vue'
import { settled } from '../../../core/service/quiet.ts'
import { type Read, useRead } from '../../../core/service/use-read.ts'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { useGuestGate } from '../../../core/session/guest-gate.ts'
import { useBlogApi } from '../../../domain/blog/blog-api.ts'

/** Longer than the animation of the heart. */
const BEAT_MS = 300

interface ArticleMarks {
  readonly postId: string
  readonly initialLikeCount: number
}

/** A reader's like, which needs no account, and their bookmark. If a change fails, both stay as they were. */
export function useArticleMarks({ postId, initialLikeCount }: ArticleMarks) {
  const api = useBlogApi()
  const session = useAuthenticationStore()
  const { requireAccount } = useGuestGate()
  const likes = useRead(() => settled(api.getLikeStatus(postId)))
  const bookmark = useRead(async () =>
    session.currentUser ? settled(api.getBookmarkStatus(postId)) : { status: 'error' as const },
  )
  const isBookmarked = computed(() => bookmark.data?.bookmarked === true)
  const isLiking = ref(false)
  const isMarking = ref(false)
  const isBeating = ref(false)

  /** Only makes one change at a time. Errors have already been logged; the change may have been made all the same. */
  async function once(
    isBusy: typeof isLiking,
    change: () => Promise<void>,
    { refresh }: Pick<Read<unknown>, 'refresh'>,
  ) {
    if (isBusy.value) return
    isBusy.value = true
    await change().catch(refresh)
    isBusy.value = false
  }

  return {
    likeCount: computed(() => likes.data?.likeCount ?? initialLikeCount),
    isLiked: computed(() => likes.data?.liked === true),
    isBookmarked,
    isLiking,
    isMarking,
    isBeating,
    toggleLike: () =>
      !isLiking.value &&
      requireAccount('react') &&
      once(
        isLiking,
        async () => {
          isBeating.value = true
          setTimeout(() => (isBeating.value = false), BEAT_MS)
          likes.put(await api.likeBlogPost(postId))
        },
        likes,
      ),
    toggleBookmark: () =>
      once(
        isMarking,
        async () => {
          if (!isBookmarked.value) return bookmark.put(await api.addBookmark(postId))
          await api.removeBookmark(postId)
          bookmark.put({ bookmarked: false })
        },
        bookmark,
      ),
  }
}
