/*
 * Ties the question before a removal to the request, the new read of the playlist and the toasts.
 * The callback given to `useDeletion` turns errors into false, and `confirm` picks the toast by
 * that result.
 */
import { useI18n } from 'vue-i18n'
import { untilGone } from '../../../core/service/quiet.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import type { PlaylistItem } from '../../../domain/playlists/playlist.ts'
import { usePlaylistApi } from '../../../domain/playlists/playlists-api.ts'
import { useDeletion } from '../../../widgets/use-deletion.ts'

/** Asks before a game is removed from a playlist. */
export function useGameRemoval(playlistId: string, refresh: () => Promise<unknown>) {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const api = usePlaylistApi()

  const removal = useDeletion(async ({ externalGame }: PlaylistItem) => {
    if (!externalGame) return false
    try {
      await untilGone(() => api.removeItemFromPlaylist(playlistId, externalGame.externalGameId))
      await refresh()
      return true
    } catch {
      return false
    }
  })

  async function confirm() {
    // Returns before `close`, so a failed removal doesn't close the question.
    if (!(await removal.confirm())) return toast.showError(t('pages.playlist.removeItemFailed'))
    toast.showSuccess(t('pages.playlist.removeItemSuccess'))
    removal.close()
  }

  // `confirm` has to come after the spread, as it replaces the one of `removal`.
  return { ...removal, confirm }
}
