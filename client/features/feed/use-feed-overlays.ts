import { ref, shallowRef, watch } from 'vue'
import { SHEET_WIDTH, useIsMobile } from '../../core/screen/breakpoints.ts'
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'
import type { CommentTarget } from '../../domain/comments/comment.ts'
import type { GameDetails } from '../../domain/games/game-details.ts'
import { usePlaylistApi } from '../../domain/playlists/playlists-api.ts'
import type { Post } from '../../domain/posts/post.ts'
import type { ViewerTarget } from '../../domain/posts/viewer/viewer-target.ts'
import type { ListedItem } from './feed-item.ts'
import type { GameCardModel } from './game-card-model.ts'

export const targetIdOf = ({ post, review, playlist }: ListedItem) =>
  post?.postId ?? review?.rating.ratingId ?? playlist?.playlistId

/** What a dialog shows. It stays while the dialog leaves, and what the player began there may still come to its end. */
function useShown<Content>() {
  const content = shallowRef<Content>()
  const isOpen = ref(false)
  return {
    content,
    isOpen,
    show(next: Content) {
      content.value = next
      isOpen.value = true
    },
  }
}

/** What opens over the feed: a conversation, a post, a game. */
export function useFeedOverlays(items: () => readonly ListedItem[]) {
  const toast = useKestovaToast()
  const playlists = usePlaylistApi()
  const isNarrow = useIsMobile(SHEET_WIDTH)

  const comments = useShown<CommentTarget>()
  const viewed = shallowRef<ViewerTarget>()
  const isComposerFocused = ref(false)
  const fullscreen = shallowRef<{ post: Post; slide: number }>()
  const savedGame = useShown<GameCardModel>()
  const shownGame = useShown<GameDetails>()

  const listed = (post: Post) => items().find((item) => item.post?.postId === post.postId)?.post ?? post
  const shownPosts = () => [viewed.value?.type === 'POST' ? viewed.value.post : undefined, fullscreen.value?.post]

  // Read anew under an open viewer, the feed has another record of the post, which from then on is the one that changes.
  watch(items, () => {
    const [inView, inFullscreen] = shownPosts()
    if (inView && listed(inView) !== inView) viewed.value = { type: 'POST', post: listed(inView) }
    if (inFullscreen && fullscreen.value) fullscreen.value = { ...fullscreen.value, post: listed(inFullscreen) }
  })

  async function viewTargetOf({ post, review, playlist }: ListedItem): Promise<ViewerTarget | undefined> {
    if (post) return { type: 'POST', post }
    if (review) return { type: 'REVIEW', review: { rating: review.rating, commentCount: review.commentCount ?? 0 } }
    if (!playlist) return undefined
    const { items: games = [], ...whole } = await playlists.getPlaylistById(playlist.playlistId)
    return { type: 'PLAYLIST', playlist: { ...whole, items: games } }
  }

  /** Only what was asked for last opens. */
  let question = 0
  async function openComments(target: CommentTarget) {
    if (isNarrow.value) return comments.show(target)
    const item = items().find((each) => targetIdOf(each) === target.id)
    if (!item) return
    const asked = ++question
    try {
      const next = await viewTargetOf(item)
      if (asked !== question) return
      viewed.value = next
      isComposerFocused.value = true
    } catch {
      if (asked === question) toast.showError()
    }
  }

  return {
    comments,
    viewed,
    isComposerFocused,
    fullscreen,
    savedGame,
    shownGame,
    openComments,
    /** A post that a viewer shows, even when the feed no longer lists it. */
    shownPost: (postId: string) => shownPosts().find((post) => post?.postId === postId),
    closeViewOf(postId: string) {
      if (viewed.value?.type === 'POST' && viewed.value.post.postId === postId) viewed.value = undefined
    },
  }
}
export type FeedOverlays = ReturnType<typeof useFeedOverlays>
