import {
  api,
  authJsonConfig,
  authMultipartConfig,
  httpStatusOf,
  longTimeoutApi,
  optionalAuthJsonConfig,
  path,
  withRequestKey,
} from '../../core/service/http.ts'
import type { ReadResult } from '../../core/service/page.ts'
import { isGone, logged } from '../../core/service/quiet.ts'
import { ownPlaylistChanged } from './own-playlist-changes.ts'
import type { FullPlaylist, OwnPlaylist, Playlist } from './playlist.ts'

export interface PlaylistFields {
  readonly title: string
  readonly description?: string
  readonly isPrivate: boolean
}

/** One game as the service takes it. */
interface NewItem {
  readonly title: string
  readonly externalGameId: string
}

export interface PlaylistQuery {
  readonly page?: number
  readonly size?: number
  /** The exact title. */
  readonly title?: string
  readonly userId?: string
  /** A field and a direction, such as "updatedAt,desc". */
  readonly sort?: string
}

const filters = ({ title, userId }: PlaylistQuery) => ({ 'titleFilter.equals': title, 'userFilter.equals': userId })

const readPlaylist = (playlistId: string) =>
  logged(
    api.get<FullPlaylist | undefined>(path`/api/playlists/${playlistId}`, optionalAuthJsonConfig()),
    'Error fetching playlist:',
  )

/** Why a playlist has no page. */
export type PlaylistGone = 'private' | 'deleted' | 'error'

function goneBy(error: unknown): PlaylistGone {
  const status = httpStatusOf(error)
  return status === 403 ? 'private' : status === 404 ? 'deleted' : 'error'
}

/** Every call but `getPlaylistView` fails with what the service said, after a line in the log. */
export const usePlaylistApi = () => ({
  getPlaylists: ({ page = 0, size = 10, sort, ...query }: PlaylistQuery = {}) =>
    logged(
      api.get<readonly Playlist[]>('/api/playlists', {
        ...optionalAuthJsonConfig(),
        query: { page, size, sort, ...filters(query) },
      }),
      'Error fetching playlists:',
    ),
  getPlaylistCount: (query: Pick<PlaylistQuery, 'title' | 'userId'>) =>
    logged(
      api.get<number>('/api/playlists/count', { ...optionalAuthJsonConfig(), query: filters(query) }),
      'Error fetching playlist count:',
    ),
  getPlaylistById: async (playlistId: string) => {
    const playlist = await readPlaylist(playlistId)
    if (!playlist) throw new Error('The playlist is gone')
    return playlist
  },
  async getPlaylistView(playlistId: string): Promise<ReadResult<FullPlaylist, PlaylistGone>> {
    try {
      const data = await readPlaylist(playlistId)
      return data ? { status: 'ok', data } : { status: 'deleted' }
    } catch (error) {
      return { status: goneBy(error) }
    }
  },
  getMyPlaylists: (externalGameId: string) =>
    logged(
      api.get<readonly OwnPlaylist[]>('/api/playlists/my', { ...authJsonConfig(), query: { externalGameId } }),
      'Error fetching my playlists:',
    ),
  getLikedPlaylists: (page = 0, size = 20) =>
    logged(
      api.get<readonly Playlist[]>('/api/playlists/liked', { ...authJsonConfig(), query: { page, size } }),
      'Error fetching liked playlists:',
    ),
  getPlaylistsContainingExternalGame: (externalGameId: string) =>
    logged(
      api.get<readonly Playlist[]>(
        path`/api/playlists/containing-external-game/${externalGameId}`,
        optionalAuthJsonConfig(),
      ),
      'Error fetching playlists containing external game:',
    ),
  /** With the same key it is made once, however often it is asked for. */
  createPlaylist: (fields: PlaylistFields, key: string = crypto.randomUUID()) =>
    logged(
      api.post<FullPlaylist>('/api/playlists', fields, withRequestKey(authJsonConfig(), key)),
      'Error creating playlist:',
    ),
  updatePlaylist: (playlistId: string, fields: PlaylistFields) =>
    logged(
      api.patch<FullPlaylist>(path`/api/playlists/${playlistId}`, fields, authJsonConfig()),
      'Error updating playlist:',
    ),
  /** Puts these games, in this order, in the place of all. */
  updatePlaylistItems: (playlistId: string, items: readonly (NewItem & { readonly sortOrder: number })[]) =>
    logged(
      api.patch(path`/api/playlists/${playlistId}/items`, items, authJsonConfig()),
      'Error updating playlist items:',
    ),
  uploadPlaylistCoverImage(playlistId: string, image: Blob, fileName: string) {
    const form = new FormData()
    form.append('file', image, fileName)
    return logged(
      longTimeoutApi.patch(path`/api/playlists/${playlistId}/cover-image`, form, authMultipartConfig()),
      'Error uploading playlist cover image:',
    )
  },
  deletePlaylistCoverImage: (playlistId: string) =>
    logged(
      api.delete(path`/api/playlists/${playlistId}/cover-image`, authJsonConfig()),
      'Error deleting playlist cover image:',
    ),
  /** False when it may still be there. */
  async deletePlaylist(playlistId: string) {
    const deletion = api.delete(path`/api/playlists/${playlistId}`, authJsonConfig())
    const isDeleted = await isGone(deletion, 'Error deleting playlist:')
    if (isDeleted) void ownPlaylistChanged.trigger()
    return isDeleted
  },
  addItemToPlaylist: (playlistId: string, item: NewItem) =>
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
