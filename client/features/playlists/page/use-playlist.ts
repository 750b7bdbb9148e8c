import { ref, shallowRef, watch } from 'vue'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import type { FullPlaylist } from '../../../domain/playlists/playlist.ts'
import { type PlaylistGone, usePlaylistApi } from '../../../domain/playlists/playlists-api.ts'

/** The playlist that a page shows, or why there is none. */
export function usePlaylist(playlistId: string) {
  const api = usePlaylistApi()
  const session = useAuthenticationStore()
  const playlist = shallowRef<FullPlaylist>()
  const state = ref<'loading' | 'ok' | PlaylistGone>('loading')
  /** Only the newest read counts. */
  let newest = 0

  /** Reads it anew, while the page goes on showing what it has. */
  async function refresh() {
    const own = ++newest
    const answer = await api.getPlaylistView(playlistId)
    if (own !== newest || (answer.status === 'error' && state.value === 'ok')) return
    if (answer.status === 'ok') playlist.value = answer.data
    state.value = answer.status
  }

  function load() {
    state.value = 'loading'
    return refresh()
  }
  // Whoever signs in here sees their own like, and what only they may see.
  watch(() => session.currentUser?.userId, load, { immediate: true })

  return { playlist, state, load, refresh }
}
