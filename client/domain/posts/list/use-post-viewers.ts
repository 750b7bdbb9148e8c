import { ref, shallowRef, watch } from 'vue'
import { SHEET_WIDTH, useIsMobile } from '../../../core/screen/breakpoints.ts'
import type { Post } from '../post.ts'

interface PostViewersOptions {
  posts(): readonly Post[]
  isSingle: boolean
}

/** What opens over a list: a post's comments, the post beside them, or one of its pictures alone. */
export function usePostViewers({ posts, isSingle }: PostViewersOptions) {
  const isNarrow = useIsMobile(SHEET_WIDTH)

  /** Kept while its comments close, because an action that was started there may still be running. */
  const discussed = shallowRef<Post>()
  const areCommentsOpen = ref(false)
  const viewed = shallowRef<Post>()
  const isComposerFocused = ref(false)
  const fullscreen = shallowRef<Post>()
  const slide = ref(0)
  const shown = [discussed, viewed, fullscreen]

  const listed = (postId: string | undefined) => posts().find((post) => post.postId === postId)
  /** A viewer may show a post that is no longer listed. */
  const find = (postId: string) =>
    listed(postId) ?? shown.map(({ value }) => value).find((post) => post?.postId === postId)

  // If the list was reloaded under an open viewer, it has new records for the same posts. The viewer must switch to
  // those.
  for (const post of shown) {
    watch(
      () => listed(post.value?.postId),
      (record) => record && (post.value = record),
    )
  }

  function view(postId: string, { focusComposer = false } = {}) {
    viewed.value = find(postId)
    isComposerFocused.value = focusComposer
  }

  return {
    discussed,
    areCommentsOpen,
    viewed,
    isComposerFocused,
    fullscreen,
    slide,
    find,
    view: (postId: string) => view(postId),
    openComments(postId: string) {
      if (!isNarrow.value && !isSingle) return view(postId, { focusComposer: true })
      discussed.value = find(postId)
      areCommentsOpen.value = true
    },
    openFullscreen(postId: string, index: number) {
      fullscreen.value = find(postId)
      slide.value = index
    },
    closeViewOf(postId: string) {
      if (viewed.value?.postId === postId) viewed.value = undefined
    },
  }
}
