import { ref } from 'vue'
import { useI18n } from 'vue-i18n'
import { useGuestGate } from '../../core/session/guest-gate.ts'
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'
import type { Playlist } from './playlist.ts'
import { usePlaylistApi } from './playlists-api.ts'

/** To save a playlist is to like it. */
export function usePlaylistLikes() {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const gate = useGuestGate()
  const api = usePlaylistApi()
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
    async save(playlistId: string) {
      if (savedIds.value.has(playlistId)) return
      if (await change(playlistId, true)) toast.showSuccess(t('social.feedCards.playlistSavedToast'))
    },
    /** Answers with what is new in the record, for every copy of it, or with nothing when the like stays as it was. */
    async toggleLike({ playlistId, likedByCurrentUser, likeCount = 0 }: Playlist) {
      const isLiked = !likedByCurrentUser
      if (!(await change(playlistId, isLiked))) return undefined
      return { likedByCurrentUser: isLiked, likeCount: Math.max(0, likeCount + (isLiked ? 1 : -1)) }
    },
  }
}
