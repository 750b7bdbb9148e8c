import type { KeptList } from '../service/paged-list.ts'
import { createPageReturn, type Snapshot } from './page-return.ts'

/** What the explore page was showing when the user left it for one of its items. */
interface ExploreSnapshot extends Snapshot {
  /** Missing where only the answer to a search shows. */
  list?: KeptList<unknown> | undefined
  loadedTab: string
  /** The answer to the last search. */
  search?: { readonly text: string; readonly result: { readonly playlists: readonly unknown[] } } | undefined
  /** How the posts are laid out. */
  layout?: unknown
}

interface ListedPlaylist {
  playlistId: string
  likedByCurrentUser?: boolean
  likeCount?: number
}

/** Brings all copies of a playlist in step with its like. */
export function noteLike(playlists: readonly unknown[], playlistId: string, isLiked: boolean) {
  for (const playlist of playlists as readonly ListedPlaylist[]) {
    if (playlist.playlistId !== playlistId || Boolean(playlist.likedByCurrentUser) === isLiked) continue
    playlist.likedByCurrentUser = isLiked
    playlist.likeCount = Math.max(0, (playlist.likeCount ?? 0) + (isLiked ? 1 : -1))
  }
}

interface ListedPlayer {
  readonly user: { readonly userId: string }
  /** Missing where the player keeps it to themselves. */
  followerCount?: number | null
  /** Whether the count includes the signed-in player, once they have changed that. */
  isFollowed?: boolean
}

/** Counts the signed-in player among somebody's followers, or no more. */
export function noteFollow(players: readonly unknown[], userId: string, isFollowing: boolean) {
  const player = (players as readonly ListedPlayer[]).find(({ user }) => user.userId === userId)
  if (typeof player?.followerCount !== 'number' || player.isFollowed === isFollowing) return
  player.isFollowed = isFollowing
  player.followerCount = Math.max(0, player.followerCount + (isFollowing ? 1 : -1))
}

const pageReturn = createPageReturn<ExploreSnapshot>()

export const exploreReturn = {
  ...pageReturn,

  /** Keeps a playlist's like right while the page is away. */
  notePlaylistLike(playlistId: string, isLiked: boolean) {
    for (const { loadedTab, list, search } of pageReturn.kept()) {
      if (loadedTab === 'playlists') noteLike(list?.items ?? [], playlistId, isLiked)
      noteLike(search?.result.playlists ?? [], playlistId, isLiked)
    }
  },

  /** Keeps a player's followers right while the page is away. */
  noteFollow(userId: string, isFollowing: boolean) {
    for (const { loadedTab, list } of pageReturn.kept())
      if (loadedTab === 'players') noteFollow(list?.items ?? [], userId, isFollowing)
  },

  /** The player has changed or deleted one of theirs: the page reads anew what lists them. */
  noteOwnChange(kind: 'playlists' | 'reviews') {
    pageReturn.forget(({ loadedTab }) => loadedTab === kind || loadedTab === 'top')
  },
}
