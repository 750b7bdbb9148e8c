import { api, authJsonConfig, optionalAuthJsonConfig, path } from '../../core/service/http.ts'
import { logged } from '../../core/service/quiet.ts'
import type { FullPlaylist, OwnPlaylist } from './playlist.ts'

interface PlaylistFields {
  readonly title: string
  readonly description?: string
  readonly isPrivate: boolean
}

/** Every call fails with what the service said, after a line in the log. */
export const usePlaylistApi = () => ({
  getPlaylistById: (playlistId: string) =>
    logged(
      api.get<FullPlaylist>(path`/api/playlists/${playlistId}`, optionalAuthJsonConfig()),
      'Error fetching playlist:',
    ),
  getMyPlaylists: (externalGameId: string) =>
    logged(
      api.get<readonly OwnPlaylist[]>('/api/playlists/my', { ...authJsonConfig(), query: { externalGameId } }),
      'Error fetching my playlists:',
    ),
  createPlaylist: (fields: PlaylistFields) =>
    logged(api.post<FullPlaylist>('/api/playlists', fields, authJsonConfig()), 'Error creating playlist:'),
  addItemToPlaylist: (playlistId: string, item: { readonly title: string; readonly externalGameId: string }) =>
    logged(
      api.post(path`/api/playlists/${playlistId}/items/add`, item, authJsonConfig()),
      'Error adding item to playlist:',
    ),
  removeItemFromPlaylist: (playlistId: string, externalGameId: string) =>
    logged(
      api.delete(path`/api/playlists/${playlistId}/items/remove`, { ...authJsonConfig(), query: { externalGameId } }),
      'Error removing item from playlist:',
    ),
  likePlaylist: (playlistId: string) =>
    logged(api.post(path`/api/playlists/${playlistId}/like`, {}, authJsonConfig()), 'Error liking playlist:'),
  unlikePlaylist: (playlistId: string) =>
    logged(api.delete(path`/api/playlists/${playlistId}/like`, authJsonConfig()), 'Error unliking playlist:'),
})
