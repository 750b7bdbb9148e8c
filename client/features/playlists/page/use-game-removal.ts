import { ref, shallowRef } from 'vue'
import { useI18n } from 'vue-i18n'
import { retryOnceWhenLost, unlessGone } from '../../../core/service/quiet.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import type { PlaylistItem } from '../../../domain/playlists/playlist.ts'
import { usePlaylistApi } from '../../../domain/playlists/playlists-api.ts'

/** The question before a game is taken out of a playlist. */
export function useGameRemoval(playlistId: string, refresh: () => Promise<unknown>) {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const api = usePlaylistApi()
  const item = shallowRef<PlaylistItem>()
  const isOpen = ref(false)
  const isRemoving = ref(false)

  const close = () => (isOpen.value = false)

  async function confirm() {
    const gameId = item.value?.externalGame?.externalGameId
    if (!gameId) return toast.showError(t('pages.playlist.removeItemFailed'))
    isRemoving.value = true
    try {
      await retryOnceWhenLost(() => unlessGone(api.removeItemFromPlaylist(playlistId, gameId)))
      await refresh()
      toast.showSuccess(t('pages.playlist.removeItemSuccess'))
      close()
    } catch {
      toast.showError(t('pages.playlist.removeItemFailed'))
    } finally {
      isRemoving.value = false
    }
  }

  return {
    item,
    isOpen,
    isRemoving,
    ask(next: PlaylistItem) {
      item.value = next
      isOpen.value = true
    },
    close,
    confirm,
  }
}
