import { ref } from 'vue'
import { useI18n } from 'vue-i18n'
import { useRouter } from 'vue-router'
import { getAnalyticsSessionId, useAnalyticsTracking } from '../../core/analytics/engagement.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { useGuestGate } from '../../core/session/guest-gate.ts'
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'
import type { GameDetails } from '../../domain/games/game-details.ts'
import { profilePath } from '../../domain/people/person.ts'
import { usePlaylistApi } from '../../domain/playlists/playlists-api.ts'
import type { Post, ReactionKind } from '../../domain/posts/post.ts'
import { usePostReactions } from '../../domain/posts/reactions/use-post-reactions.ts'
import { usePostRepost } from '../../domain/posts/reactions/use-post-repost.ts'
import { usePathlumeFeedApi } from './feed-api.ts'
import type { FeedPlaylist, FeedReview, ListedItem, ReviewedGame } from './feed-item.ts'
import { toGameCardModel } from './game-card-model.ts'
import type { FeedItems } from './use-feed-items.ts'
import { type FeedOverlays, targetIdOf } from './use-feed-overlays.ts'

interface Collaborators {
  feed: FeedItems
  overlays: FeedOverlays
}

const gamePage = (gameId: string) => `/games/external/${encodeURIComponent(gameId)}`

/** All that is known of a game that stands in a review. */
const gameOfReview = ({ storeLink, ...game }: ReviewedGame): GameDetails => ({
  externalGameId: game.externalGameId,
  name: game.name,
  source: game.source,
  storeImageUrl: game.storeImageUrl,
  storeLink: storeLink ?? '',
  description: null,
  trailerVideoUrl: null,
  trailerSource: null,
  aggregatedRating: null,
  kestovaTags: null,
  themes: null,
  genres: null,
  developer: null,
  publisher: null,
  releaseDate: null,
  platforms: [],
  pathlumeEligible: false,
})

/** Posts are changed in place, and all their copies follow. */
function usePostActions({ feed, overlays }: Collaborators) {
  const { trackClick } = useAnalyticsTracking()
  const { toggleLike, react } = usePostReactions()
  const { toggleRepost } = usePostRepost()

  const onPost = (act: (post: Post) => unknown) => (postId: string) => {
    const post = feed.items.value.find((item) => item.post?.postId === postId)?.post ?? overlays.shownPost(postId)
    if (post) act(post)
  }

  return {
    toggleLike: onPost(toggleLike),
    toggleRepost: onPost(toggleRepost),
    react: ({ postId, type }: { postId: string; type: ReactionKind }) => onPost((post) => react(post, type))(postId),
    openPost: (postId: string, slide: number) =>
      onPost((post) => {
        trackClick(postId, 'POST')
        overlays.fullscreen.value = { post, slide }
      })(postId),
    /** The answer to an edit may lack what only the feed tells. */
    updatePost: (updated: Post) =>
      onPost((post) => {
        const { likerSample, topComment, viewCount } = post
        Object.assign(post, updated, {
          likerSample: updated.likerSample ?? likerSample,
          topComment: updated.topComment ?? topComment,
          viewCount: updated.viewCount ?? viewCount,
        })
      })(updated.postId),
    removePost(postId: string) {
      feed.remove(({ post }) => post?.postId === postId)
      overlays.closeViewOf(postId)
    },
  }
}

function usePlaylistActions({ feed, overlays }: Collaborators) {
  const { t } = useI18n()
  const router = useRouter()
  const toast = useKestovaToast()
  const gate = useGuestGate()
  const api = usePlaylistApi()
  const { trackClick } = useAnalyticsTracking()
  const savedIds = ref<ReadonlySet<string>>(new Set())
  const changing = new Set<string>()

  function keepSaved(playlistId: string, isSaved: boolean) {
    const others = [...savedIds.value].filter((id) => id !== playlistId)
    savedIds.value = new Set(isSaved ? [...others, playlistId] : others)
  }

  /** Answers whether the service took the change; one at a time for each playlist. */
  async function change(playlistId: string, isLiked: boolean): Promise<boolean> {
    if (changing.has(playlistId) || !gate.requireSignIn('save_playlist')) return false
    changing.add(playlistId)
    try {
      await (isLiked ? api.likePlaylist(playlistId) : api.unlikePlaylist(playlistId))
      keepSaved(playlistId, isLiked)
      return true
    } catch {
      toast.showError()
      return false
    } finally {
      changing.delete(playlistId)
    }
  }

  return {
    savedIds,
    browsePlaylist(playlistId: string) {
      trackClick(playlistId, 'PLAYLIST')
      void router.push(`/playlists/${encodeURIComponent(playlistId)}`)
    },
    async savePlaylist(playlistId: string) {
      if (savedIds.value.has(playlistId)) return
      if (await change(playlistId, true)) toast.showSuccess(t('social.feedCards.playlistSavedToast'))
    },
    async togglePlaylistLike(playlistId: string) {
      const listed = feed.items.value.find(({ playlist }) => playlist?.playlistId === playlistId)?.playlist
      const { viewed } = overlays
      const shown = viewed.value?.type === 'PLAYLIST' ? viewed.value.playlist : listed
      if (!shown) return
      const isLiked = !shown.likedByCurrentUser
      if (!(await change(playlistId, isLiked))) return
      const counted = {
        likedByCurrentUser: isLiked,
        likeCount: Math.max(0, (shown.likeCount ?? 0) + (isLiked ? 1 : -1)),
      }
      if (listed) Object.assign(listed, counted)
      if (viewed.value?.type === 'PLAYLIST' && viewed.value.playlist.playlistId === playlistId) {
        viewed.value = { type: 'PLAYLIST', playlist: { ...viewed.value.playlist, ...counted } }
      }
    },
  }
}

function useGameActions({ feed, overlays }: Collaborators) {
  const router = useRouter()
  const session = useAuthenticationStore()
  const gate = useGuestGate()
  const api = usePathlumeFeedApi()
  const { trackClick } = useAnalyticsTracking()
  const recorded = new Set<string>()
  const playerId = () => (session.isAuthenticated ? session.currentUser?.userId : undefined)

  function showGame(game: GameDetails, hasPage: boolean) {
    trackClick(game.externalGameId, 'GAME')
    if (hasPage) void router.push(gamePage(game.externalGameId))
    else overlays.shownGame.show(game)
  }

  return {
    openGame({ externalGame }: ListedItem) {
      if (!externalGame) return
      const { externalGameId } = externalGame
      const userId = playerId()
      if (userId && !recorded.has(externalGameId)) {
        recorded.add(externalGameId)
        void api.recordFeedClick(userId, externalGameId, 'EXTERNAL', getAnalyticsSessionId())
      }
      showGame(externalGame, externalGame.pathlumeEligible)
    },
    openReviewedGame({ rating: { externalGame } }: FeedReview) {
      if (externalGame) showGame(gameOfReview(externalGame), externalGame.pathlumeEligible === true)
    },
    dismissGame({ itemId, externalGame }: ListedItem) {
      feed.remove((item) => item.itemType === 'GAME' && item.itemId === itemId)
      const userId = playerId()
      if (userId && externalGame) void api.recordDismissal(userId, externalGame.externalGameId, 'EXTERNAL')
    },
    offerToPlaylist({ externalGame }: ListedItem) {
      if (externalGame && gate.requireSignIn('save_playlist')) overlays.savedGame.show(toGameCardModel(externalGame))
    },
    removeGame: (gameId: string) =>
      feed.remove(({ itemType, externalGame }) => itemType === 'GAME' && externalGame?.externalGameId === gameId),
  }
}

/** What the cards of the feed ask for. */
export function useFeedActions(collaborators: Collaborators) {
  const { feed } = collaborators
  const router = useRouter()
  const { trackClick } = useAnalyticsTracking()

  return {
    ...usePostActions(collaborators),
    ...usePlaylistActions(collaborators),
    ...useGameActions(collaborators),
    openReview({ rating: { slug, user } }: FeedReview) {
      void router.push(slug ? `/reviews/${encodeURIComponent(slug)}` : profilePath(user.displayName))
    },
    openArticle(slug: string) {
      const item = feed.items.value.find(({ article }) => article?.slug === slug)
      if (item) trackClick(item.itemId, 'ARTICLE')
      void router.push(`/resources/${encodeURIComponent(slug)}`)
    },
    openActivity: (activityId: string) => void router.push(`/activities/${encodeURIComponent(activityId)}`),
    countComments(targetId: string, change: number) {
      const item = feed.items.value.find((each) => targetIdOf(each) === targetId)
      const talk: Post | FeedReview | FeedPlaylist | null | undefined = item?.post ?? item?.review ?? item?.playlist
      if (talk) talk.commentCount = Math.max(0, (talk.commentCount ?? 0) + change)
    },
  }
}
