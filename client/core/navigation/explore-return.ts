import type { KeptList } from '../service/paged-list.ts'

/** What the explore page was showing when the user left it for one of its items. */
export interface ExploreSnapshot {
  /** Missing where only the answer to a search shows. */
  list?: KeptList<unknown> | undefined
  loadedTab: string
  userId: string | undefined
  view: string
  /** The answer to the last search. */
  search?: { readonly text: string; readonly result: { readonly playlists: readonly unknown[] } } | undefined
  /** Posts that the player hid or deleted: that answer may still name them. */
  removed?: ReadonlySet<string>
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
  /** What the count says of the signed-in player, once they have changed it. */
  isFollowed?: boolean
}

/** Counts the signed-in player among somebody's followers, or no more. */
export function noteFollow(players: readonly unknown[], userId: string, isFollowing: boolean) {
  const player = (players as readonly ListedPlayer[]).find(({ user }) => user.userId === userId)
  if (typeof player?.followerCount !== 'number' || player.isFollowed === isFollowing) return
  player.isFollowed = isFollowing
  player.followerCount = Math.max(0, player.followerCount + (isFollowing ? 1 : -1))
}

let stashed: (ExploreSnapshot & { position: unknown }) | undefined
let isReturning = false

const historyState = (): Readonly<Record<string, unknown>> => history.state ?? {}

export const exploreReturn = {
  stash(snapshot: ExploreSnapshot) {
    stashed = { ...snapshot, position: historyState()['position'] }
  },

  /** Hands the snapshot back, once, when this is the same place, user and view. */
  take(userId: string | undefined, view: string): ExploreSnapshot | undefined {
    const snapshot = stashed
    stashed = undefined
    // An entry of the history that was never left for another is a new visit.
    const { forward, position } = historyState()
    isReturning =
      Boolean(forward) && snapshot?.position === position && snapshot?.userId === userId && snapshot?.view === view
    return isReturning ? snapshot : undefined
  },

  restoresScroll: () => isReturning,

  clear() {
    isReturning = false
  },

  /** Keeps a playlist's like right while the page is away. */
  notePlaylistLike(playlistId: string, isLiked: boolean) {
    if (stashed?.loadedTab === 'playlists') noteLike(stashed.list?.items ?? [], playlistId, isLiked)
    noteLike(stashed?.search?.result.playlists ?? [], playlistId, isLiked)
  },

  /** Keeps a player's followers right while the page is away. */
  noteFollow(userId: string, isFollowing: boolean) {
    if (stashed?.loadedTab === 'players') noteFollow(stashed.list?.items ?? [], userId, isFollowing)
  },

  /** A post that the player hides or deletes while the page is away is not there when they come back. */
  notePostGone(postId: string, isGone = true) {
    if (!stashed) return
    const removed = new Set(stashed.removed)
    if (isGone) removed.add(postId)
    else removed.delete(postId)
    stashed.removed = removed
  },

  /** The player has changed or deleted one of theirs: the page reads anew what lists them. */
  noteOwnChange(kind: 'playlists' | 'reviews') {
    if (stashed?.loadedTab === kind || stashed?.loadedTab === 'top') stashed = undefined
  },
}
