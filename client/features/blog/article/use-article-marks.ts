import { ref } from 'vue'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { useGuestGate } from '../../../core/session/guest-gate.ts'
import { useBlogApi } from '../../../domain/blog/blog-api.ts'

/** Longer than the heart takes to beat. */
const BEAT_MS = 300

interface ArticleMarks {
  readonly postId: string
  readonly initialLikeCount: number
}

/** A reader's like, which needs no account, and their bookmark. What fails leaves both as they were. */
export function useArticleMarks({ postId, initialLikeCount }: ArticleMarks) {
  const api = useBlogApi()
  const session = useAuthenticationStore()
  const { requireAccount } = useGuestGate()
  const likeCount = ref(initialLikeCount)
  const isLiked = ref(false)
  const isBookmarked = ref(false)
  const isLiking = ref(false)
  const isMarking = ref(false)
  const isBeating = ref(false)
  /** What the reader has pressed counts more than what is still being read. */
  const pressed = { like: false, bookmark: false }

  /** One at a time; the client of the blog has logged what went wrong. */
  async function once(isBusy: typeof isLiking, change: () => Promise<void>) {
    if (isBusy.value) return
    isBusy.value = true
    await change().catch(() => {})
    isBusy.value = false
  }

  function take(answer: { likeCount: number; liked: boolean }) {
    likeCount.value = answer.likeCount
    isLiked.value = answer.liked
  }

  async function load() {
    const likes = await api.getLikeStatus(postId).catch(() => undefined)
    if (likes && !pressed.like) take(likes)
    if (!session.isAuthenticated) return
    const mark = await api.getBookmarkStatus(postId).catch(() => undefined)
    if (mark && !pressed.bookmark) isBookmarked.value = mark.bookmarked
  }
  void load()

  return {
    likeCount,
    isLiked,
    isBookmarked,
    isLiking,
    isMarking,
    isBeating,
    toggleLike: () =>
      !isLiking.value &&
      requireAccount('react') &&
      once(isLiking, async () => {
        pressed.like = isBeating.value = true
        setTimeout(() => (isBeating.value = false), BEAT_MS)
        take(await api.likeBlogPost(postId))
      }),
    toggleBookmark: () =>
      once(isMarking, async () => {
        pressed.bookmark = true
        if (isBookmarked.value) await api.removeBookmark(postId)
        isBookmarked.value = !isBookmarked.value && (await api.addBookmark(postId)).bookmarked
      }),
  }
}
