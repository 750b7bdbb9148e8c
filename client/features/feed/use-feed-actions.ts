/*
 * Holds what happens when a player uses a card in the feed: it records the click, then opens a
 * page or an overlay, or changes the list. Playlists and games have their own groups of actions,
 * which `useFeedActions` merges with those for posts, reviews, articles and activities. All of
 * them work on the same feed, posts and overlays, so a change made in an overlay also reaches the
 * card behind it.
 */
import { useRouter } from 'vue-router'
import { getAnalyticsSessionId, useAnalyticsTracking } from '../../core/analytics/engagement.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { useGuestGate } from '../../core/session/guest-gate.ts'
import type { Game } from '../../domain/games/game.ts'
import { profilePath } from '../../domain/people/person.ts'
import type { Playlist } from '../../domain/playlists/playlist.ts'
import { usePlaylistLikes } from '../../domain/playlists/use-playlist-likes.ts'
import type { PostList } from '../../domain/posts/list/use-post-list.ts'
import type { ReviewItem } from '../../domain/reviews/rating.ts'
import { usePathlumeFeedApi } from './feed-api.ts'
import type { ListedItem } from './feed-item.ts'
import { toGameCardModel } from './game-card-model.ts'
import type { FeedItems } from './use-feed-items.ts'
import { type FeedOverlays, targetIdOf } from './use-feed-overlays.ts'

/**
 * These must be the instances that the page itself draws, or the actions would change a list that
 * nobody sees.
 */
interface Collaborators {
  feed: FeedItems
  posts: PostList
  overlays: FeedOverlays
}

function usePlaylistActions({ feed, overlays }: Collaborators) {
  const router = useRouter()
  const likes = usePlaylistLikes()
  const { trackClick } = useAnalyticsTracking()

  return {
    savedIds: likes.savedIds,
    savePlaylist: likes.save,
    browsePlaylist(playlistId: string) {
      trackClick(playlistId, 'PLAYLIST')
      void router.push(`/playlists/${encodeURIComponent(playlistId)}`)
    },
    async togglePlaylistLike(playlistId: string) {
      // Searches the current list at each call, so it can be used again after waiting.
      const find = () => feed.items.value.find(({ playlist }) => playlist?.playlistId === playlistId)?.playlist
      const { viewed } = overlays
      const shown = viewed.value?.type === 'PLAYLIST' ? viewed.value.playlist : find()
      // Stops if the playlist is nowhere to be found or if the like changed nothing.
      const changed = shown && (await likes.toggleLike(shown))
      if (!changed) return
      const listed = find() // the feed may have been loaded again meanwhile
      // Written into the existing record. `normaliseFeedItems` makes playlists reactive, so the
      // card follows without a new list.
      if (listed) Object.assign(listed, changed)
      // Checked again, because the player may have closed the overlay or opened another playlist
      // during the request.
      if (viewed.value?.type === 'PLAYLIST' && viewed.value.playlist.playlistId === playlistId) {
        viewed.value = { type: 'PLAYLIST', playlist: { ...viewed.value.playlist, ...changed } }
      }
    },
  }
}

function useGameActions({ feed, overlays }: Collaborators) {
  const session = useAuthenticationStore()
  const gate = useGuestGate()
  const api = usePathlumeFeedApi()
  const { trackClick } = useAnalyticsTracking()
  // The games whose opening was already sent for the player. It lasts as long as this set of
  // actions.
  const recorded = new Set<string>()
  // Read anew at each call, so signing in or out takes effect at once. Undefined for guests.
  const playerId = () => (session.isAuthenticated ? session.currentUser?.userId : undefined)

  function showGame(game: Game) {
    trackClick(game.externalGameId, 'GAME')
    overlays.shownGame.show(game)
  }

  return {
    openGame({ externalGame }: ListedItem) {
      if (!externalGame) return
      const { externalGameId } = externalGame
      const userId = playerId()
      // A guest's click isn't remembered here, so the same game is still recorded if it is opened
      // after signing in.
      if (userId && !recorded.has(externalGameId)) {
        // Added before the request is sent, so a quick second click doesn't send another. The
        // general click in `showGame` is tracked every time.
        recorded.add(externalGameId)
        void api.recordFeedClick(userId, externalGameId, 'EXTERNAL', getAnalyticsSessionId())
      }
      showGame(externalGame)
    },
    openReviewedGame({ rating: { externalGame } }: ReviewItem) {
      if (externalGame) showGame(externalGame)
    },
    dismissGame({ itemId, externalGame }: ListedItem) {
      // Removes all copies of the game's item, for guests too. Only the record of the dismissal
      // needs a player.
      feed.remove((item) => item.itemType === 'GAME' && item.itemId === itemId)
      const userId = playerId()
      if (userId && externalGame) void api.recordDismissal(userId, externalGame.externalGameId, 'EXTERNAL')
    },
    offerToPlaylist({ externalGame }: ListedItem) {
      // The game is checked first, so nobody is asked to sign in for an item without one.
      if (externalGame && gate.requireSignIn('save_playlist')) overlays.savedGame.show(toGameCardModel(externalGame))
    },
    // Matches by the game's own id, since the playlist sheet knows the game but not the feed's
    // item. Unlike `dismissGame`, it records no dismissal.
    removeGame: (gameId: string) =>
      feed.remove(({ itemType, externalGame }) => itemType === 'GAME' && externalGame?.externalGameId === gameId),
  }
}

export function useFeedActions(collaborators: Collaborators) {
  const { feed, posts } = collaborators
  const router = useRouter()
  const { trackClick } = useAnalyticsTracking()

  return {
    ...usePlaylistActions(collaborators),
    ...useGameActions(collaborators),
    openPost(postId: string, slide: number) {
      trackClick(postId, 'POST')
      posts.openFullscreen(postId, slide)
    },
    openReview({ rating: { slug, user } }: ReviewItem) {
      // A review without a slug has no page to open, so the profile of its author is shown
      // instead.
      void router.push(slug ? `/reviews/${encodeURIComponent(slug)}` : profilePath(user.displayName))
    },
    openArticle(slug: string) {
      const item = feed.items.value.find(({ article }) => article?.slug === slug)
      // The click is tracked under the item's id, not the slug. The article opens even if it is no
      // longer in the list.
      if (item) trackClick(item.itemId, 'ARTICLE')
      void router.push(`/resources/${encodeURIComponent(slug)}`)
    },
    openActivity: (activityId: string) => void router.push(`/activities/${encodeURIComponent(activityId)}`),
    countComments(targetId: string, change: number) {
      const item = feed.items.value.find((each) => targetIdOf(each) === targetId)
      const talk: ReviewItem | Playlist | null | undefined = item?.review ?? item?.playlist
      // A missing count is taken as 0, and the result never drops below it: 3 and a change of -1
      // give 2, but 0 and -1 stay at 0.
      if (talk) talk.commentCount = Math.max(0, (talk.commentCount ?? 0) + change)
    },
  }
}
