import { api, authJsonConfig, optionalAuthJsonConfig, path } from '../../core/service/http.ts'
import { logged } from '../../core/service/quiet.ts'
import type { ExternalGame } from '../games/games-api.ts'
import type { Person } from '../people/person.ts'

export interface PlaylistItem {
  readonly playlistItemId: string
  /** From 0. */
  readonly sortOrder: number
  readonly title?: string | null
  readonly externalGame: ExternalGame | null
}

/** A player's list of games. */
export interface Playlist {
  readonly playlistId: string
  readonly title: string
  readonly description?: string | null
  readonly descriptionMentions?: readonly Person[]
  readonly private: boolean
  /** Closed to changes and comments. */
  readonly locked: boolean
  readonly coverImageLink: string | null
  readonly itemCount: number
  /** Use `playlistLimit`: most have none of their own. */
  readonly itemLimit?: number | null
  readonly items?: readonly PlaylistItem[]
  readonly likeCount?: number
  readonly likedByCurrentUser?: boolean
  readonly commentCount?: number | null
  readonly createdAt: string
  readonly updatedAt: string
  readonly user: Person
}

/** One of the signed-in player's own playlists, and whether a certain game is in it. */
export type OwnPlaylist = Pick<
  Playlist,
  'playlistId' | 'title' | 'coverImageLink' | 'private' | 'locked' | 'itemCount' | 'itemLimit'
> & { readonly containsGame: boolean }

interface PlaylistFields {
  readonly title: string
  readonly description?: string
  readonly isPrivate: boolean
}

const USUAL_LIMIT = 300

/** How many games a playlist may hold. */
export const playlistLimit = (itemLimit: number | null | undefined) => itemLimit || USUAL_LIMIT

/** Every call fails with what the service said, after a line in the log. */
export const usePlaylistApi = () => ({
  getPlaylistById: (playlistId: string) =>
    logged(api.get<Playlist>(path`/api/playlists/${playlistId}`, optionalAuthJsonConfig()), 'Error fetching playlist:'),
  getMyPlaylists: (externalGameId: string) =>
    logged(
      api.get<readonly OwnPlaylist[]>('/api/playlists/my', { ...authJsonConfig(), query: { externalGameId } }),
      'Error fetching my playlists:',
    ),
  createPlaylist: (fields: PlaylistFields) =>
    logged(api.post<Playlist>('/api/playlists', fields, authJsonConfig()), 'Error creating playlist:'),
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
