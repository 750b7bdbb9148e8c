import { ref, shallowRef } from 'vue'
import { httpStatusOf } from '../../core/service/http.ts'
import type { Playlist } from './playlist.ts'
import { usePlaylistApi } from './playlists-api.ts'

/** The question before a playlist is deleted. What it was asked about is deleted, whatever the screen shows by then. */
export function usePlaylistDeletion() {
  const api = usePlaylistApi()
  const playlist = shallowRef<Playlist>()
  const isOpen = ref(false)
  const isDeleting = ref(false)

  return {
    playlist,
    isOpen,
    isDeleting,
    ask(next: Playlist) {
      playlist.value = next
      isOpen.value = true
    },
    close() {
      isOpen.value = false
    },
    /** Answers whether it is gone. */
    async confirm(): Promise<boolean> {
      if (!playlist.value || isDeleting.value) return false
      isDeleting.value = true
      const isDeleted = await api.deletePlaylist(playlist.value.playlistId).then(
        () => true,
        (error: unknown) => httpStatusOf(error) === 404, // an earlier try did it, whose answer was lost
      )
      isDeleting.value = false
      return isDeleted
    },
  }
}
