import { createEventHook } from '@vueuse/core'
import { ref, watch } from 'vue'
import { useI18n } from 'vue-i18n'
import { exploreReturn } from '../../core/navigation/explore-return.ts'
import { isRateLimited } from '../../core/service/http.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { useGuestGate } from '../../core/session/guest-gate.ts'
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'
import type { Playlist } from './playlist.ts'
import { usePlaylistApi } from './playlists-api.ts'

type Likes = Pick<Playlist, 'likedByCurrentUser' | 'likeCount'>

const likesOf = ({ likedByCurrentUser = false, likeCount = 0 }: Likes = {}) => ({ likedByCurrentUser, likeCount })

/** The playlist's like fields after a press: liked, or no longer. */
const toggled = ({ likedByCurrentUser = false, likeCount = 0 }: Likes) => ({
  likedByCurrentUser: !likedByCurrentUser,
  likeCount: Math.max(0, likeCount + (likedByCurrentUser ? -1 : 1)),
})

/** Tells other copies of the playlist, such as its page, which may have been opened before the service answered. */
const likeChanged = createEventHook<{ readonly playlistId: string; readonly isLiked: boolean }>()

async function setLiked(playlistId: string, isLiked: boolean) {
  const api = usePlaylistApi()
  await (isLiked ? api.likePlaylist(playlistId) : api.unlikePlaylist(playlistId))
  exploreReturn.notePlaylistLike(playlistId, isLiked)
  void likeChanged.trigger({ playlistId, isLiked })
}

/** Likes in a list of playlists. To save a playlist is to like it. */
export function usePlaylistLikes() {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const gate = useGuestGate()
  /** What the player has saved on this screen. */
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
      await setLiked(playlistId, isLiked)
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
    async save(playlistId: string) {
      if (savedIds.value.has(playlistId)) return
      if (await change(playlistId, true)) toast.showSuccess(t('social.feedCards.playlistSavedToast'))
    },
    /** Answers with what is new in the record, for every copy of it, or with nothing when the like stays as it was. */
    async toggleLike(playlist: Playlist) {
      const next = toggled(playlist)
      return (await change(playlist.playlistId, next.likedByCurrentUser)) ? next : undefined
    },
  }
}

/** The like of one playlist, on its card or page. It begins with what the record says. */
export function usePlaylistLike(record: () => Playlist | undefined) {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const session = useAuthenticationStore()
  const likes = ref(likesOf(record()))
  watch(record, (next) => (likes.value = likesOf(next))) // read anew
  likeChanged.on(({ playlistId, isLiked }) => {
    if (playlistId !== record()?.playlistId || likes.value.likedByCurrentUser === isLiked) return
    likes.value = toggled(likes.value)
  })
  const isBusy = ref(false)

  /** Answers whether the service took it. `atOnce` shows it before that. */
  async function toggle({ atOnce = false } = {}): Promise<boolean> {
    const playlistId = record()?.playlistId
    if (!session.currentUser) toast.showError(t('toast.loginRequired'))
    if (!session.currentUser || !playlistId || isBusy.value) return false
    const [before, after] = [likes.value, toggled(likes.value)]
    isBusy.value = true
    if (atOnce) likes.value = after
    try {
      await setLiked(playlistId, after.likedByCurrentUser)
      likes.value = after
      return true
    } catch (error) {
      likes.value = before
      if (atOnce) toast.showError()
      else toast.showError(t(isRateLimited(error) ? 'toast.tooManyRequests' : 'toast.playlistLikeError'))
      return false
    } finally {
      isBusy.value = false
    }
  }

  return { likes, isBusy, toggle }
}
