/*
 * Holds the state of the dialogs that open over the feed, and decides where the comments on an
 * item appear. Posts are passed on to the post list, narrow screens get the `comments` dialog, and
 * wider ones get a viewer whose content may have to be loaded first. A counter shared by all calls
 * of `openComments` keeps a slow answer from replacing a later choice.
 */
import { ref, shallowRef } from 'vue'
import { SHEET_WIDTH, useIsMobile } from '../../core/screen/breakpoints.ts'
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'
import type { CommentTarget } from '../../domain/comments/comment.ts'
import { useShownGame } from '../../domain/game-dialog/index.ts'
import { usePlaylistApi } from '../../domain/playlists/playlists-api.ts'
import type { PostList } from '../../domain/posts/list/use-post-list.ts'
import type { ViewerTarget } from '../../domain/posts/viewer/viewer-target.ts'
import type { ListedItem } from './feed-item.ts'
import type { GameCardModel } from './game-card-model.ts'

/**
 * Undefined for an item with neither a review nor a playlist, so such an item doesn't match a
 * target's id in `openComments`.
 */
export const targetIdOf = ({ review, playlist }: ListedItem) => review?.rating.ratingId ?? playlist?.playlistId

/** The content of a dialog. It is kept during the closing animation, and for actions that are still running. */
function useShown<Content>() {
  const content = shallowRef<Content>()
  const isOpen = ref(false)
  return {
    content,
    isOpen,
    show(next: Content) {
      // Set before opening, so that the dialog doesn't open with its previous content.
      content.value = next
      isOpen.value = true
    },
  }
}

interface Collaborators {
  items(): readonly ListedItem[]
  posts: Pick<PostList, 'openComments'>
}

/** Dialogs over the feed, except those of its posts: comments on a review or playlist, and games. */
export function useFeedOverlays({ items, posts }: Collaborators) {
  const toast = useKestovaToast()
  const playlists = usePlaylistApi()
  const isNarrow = useIsMobile(SHEET_WIDTH)

  const comments = useShown<CommentTarget>()
  const viewed = shallowRef<ViewerTarget>()
  const isComposerFocused = ref(false)
  const savedGame = useShown<GameCardModel>()
  const shownGame = useShownGame()

  async function viewTargetOf({ review, playlist }: ListedItem): Promise<ViewerTarget | undefined> {
    if (review) return { type: 'REVIEW', review }
    if (!playlist) return undefined
    // A review is shown from the list's own data, but a playlist is requested by its id, so this
    // can fail and the caller has to catch it.
    return { type: 'PLAYLIST', playlist: await playlists.getPlaylistById(playlist.playlistId) }
  }

  /** If the player opens several in a row, only the last one is shown. */
  let question = 0
  async function openComments(target: CommentTarget) {
    // Counted before the branches, so that opening a post's comments also outdates a playlist that
    // is still loading. If a playlist gets 1 and a review then gets 2, the playlist's answer finds
    // 1 !== 2 and is dropped.
    const asked = ++question
    if (target.type === 'POST') return posts.openComments(target.id)
    if (isNarrow.value) return comments.show(target)
    const item = items().find((each) => targetIdOf(each) === target.id)
    if (!item) return
    try {
      const next = await viewTargetOf(item)
      if (asked !== question) return
      viewed.value = next
      isComposerFocused.value = true
    } catch {
      // The failure of an outdated request stays silent, as the player has moved on to something
      // else.
      if (asked === question) toast.showError()
    }
  }

  return {
    comments,
    viewed,
    isComposerFocused,
    savedGame,
    shownGame,
    openComments,
  }
}
export type FeedOverlays = ReturnType<typeof useFeedOverlays>
