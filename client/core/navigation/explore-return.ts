import type { KeptList } from '../service/paged-list.ts'

/** What the explore page was showing when the user left it for one of its items. */
export interface ExploreSnapshot {
  list: KeptList<unknown>
  loadedTab: string
  userId: string | undefined
  view: string
}

interface ListedPlaylist {
  playlistId: string
  likedByCurrentUser?: boolean
  likeCount?: number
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
  notePlaylistLike(playlistId: string, liked: boolean) {
    if (stashed?.loadedTab !== 'playlists') return
    const items = (stashed.list.items as readonly ListedPlaylist[]).map((item) =>
      item.playlistId === playlistId && Boolean(item.likedByCurrentUser) !== liked
        ? { ...item, likedByCurrentUser: liked, likeCount: Math.max(0, (item.likeCount ?? 0) + (liked ? 1 : -1)) }
        : item,
    )
    stashed = { ...stashed, list: { ...stashed.list, items } }
  },
}
