import { ref, shallowRef } from 'vue'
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
  const fullscreenPost = shallowRef<Post>()
  const savedGame = useShown<GameCardModel>()
  const shownGame = useShown<GameDetails>()

  async function viewTargetOf({ post, review, playlist }: ListedItem): Promise<ViewerTarget | undefined> {
    if (post) return { type: 'POST', post }
    if (review) return { type: 'REVIEW', review: { rating: review.rating, commentCount: review.commentCount ?? 0 } }
    if (!playlist) return undefined
    const { items: games = [], ...whole } = await playlists.getPlaylistById(playlist.playlistId)
    return { type: 'PLAYLIST', playlist: { ...whole, items: games } }
  }

  async function openComments(target: CommentTarget) {
    if (isNarrow.value) return comments.show(target)
    const item = items().find((each) => targetIdOf(each) === target.id)
    if (!item) return
    try {
      viewed.value = await viewTargetOf(item)
      isComposerFocused.value = true
    } catch {
      toast.showError()
    }
  }

  return {
    comments,
    viewed,
    isComposerFocused,
    fullscreenPost,
    savedGame,
    shownGame,
    openComments,
    closeViewOf(postId: string) {
      if (viewed.value?.type === 'POST' && viewed.value.post.postId === postId) viewed.value = undefined
    },
  }
}
export type FeedOverlays = ReturnType<typeof useFeedOverlays>
