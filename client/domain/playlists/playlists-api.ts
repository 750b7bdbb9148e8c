/*
 * Maps reading, making, changing and liking playlists to the routes of the service. Changes that
 * may be sent twice are wrapped in `retryOnceWhenLost`; creating relies on a request key instead,
 * and a cover upload is not repeated here. Failures reach the caller as errors, except that
 * `getPlaylistView` turns them into a reason and `deletePlaylist` into false. A confirmed deletion
 * is also announced through `ownPlaylistChanged`.
 */
import type { FullPlaylist, NewItem, PlaylistFields } from '../../../shared/service/playlists.ts'
import { ask } from '../../core/service/ask.ts'
import { HttpError, httpStatusOf, LONG_TIMEOUT_MS } from '../../core/service/http.ts'
import type { ReadResult } from '../../core/service/page.ts'
import { isGone, logged, retryOnceWhenLost } from '../../core/service/quiet.ts'
import { PLAYLIST } from '../../core/service/record-needs.ts'
import { ownPlaylistChanged } from './own-playlist-changes.ts'

export type { PlaylistFields } from '../../../shared/service/playlists.ts'

export interface PlaylistQuery {
  /**
   * Counted from 0, which is also the default.
   */
  readonly page?: number
  readonly size?: number
  /** The exact title. */
  readonly title?: string
  readonly userId?: string
  /** A field and a direction, such as "updatedAt,desc". */
  readonly sort?: string
}

/**
 * Shared by the list and the count, so that both narrow down by the same fields. A filter that is
 * not given stays undefined.
 */
const filters = ({ title, userId }: PlaylistQuery) => ({ 'titleFilter.equals': title, 'userFilter.equals': userId })

/**
 * Goes beyond what a listed playlist needs: the items have to be there as well, with their ids.
 */
const FULL_PLAYLIST = { ...PLAYLIST, items: [{ playlistItemId: '' }] } as const

/**
 * Stands outside the object below because two calls use it: `getPlaylistById` lets its error
 * through, and `getPlaylistView` turns it into a reason.
 */
const readPlaylist = (playlistId: string) =>
  logged(ask('GET /api/playlists/:playlistId', { playlistId }, { needs: FULL_PLAYLIST }), 'Error fetching playlist:')

/** Why a playlist has no page. */
export type PlaylistGone = 'private' | 'deleted' | 'error'

/** Whether the service has answered that there is nothing. */
const isNothing = (error: unknown) =>
  error instanceof HttpError && error.data === undefined && error.status !== undefined && error.status < 300

/**
 * A 403 is private; a 404 or a successful status without data, such as 204, is deleted. Everything
 * else, such as a 500, stays a plain error, so a passing failure is not taken for a deletion.
 */
function goneBy(error: unknown): PlaylistGone {
  const status = httpStatusOf(error)
  if (status === 403) return 'private'
  return status === 404 || isNothing(error) ? 'deleted' : 'error'
}

/** Every call but `getPlaylistView` and `deletePlaylist` fails with what the service said, after a line in the log. */
export const usePlaylistApi = () => ({
  // What is left in `query` after paging and sorting are taken out are the filters. Without
  // arguments it asks for the first ten playlists.
  getPlaylists: ({ page = 0, size = 10, sort, ...query }: PlaylistQuery = {}) =>
    logged(
      ask('GET /api/playlists', { query: { page, size, sort, ...filters(query) } }, { needs: [PLAYLIST] }),
      'Error fetching playlists:',
    ),
  getPlaylistCount: (query: Pick<PlaylistQuery, 'title' | 'userId'>) =>
    logged(ask('GET /api/playlists/count', { query: filters(query) }, { needs: 0 }), 'Error fetching playlist count:'),
  getPlaylistById: readPlaylist,
  async getPlaylistView(playlistId: string): Promise<ReadResult<FullPlaylist, PlaylistGone>> {
    try {
      // The `await` has to stand inside the `try`: without it, a failed read would go past the
      // `catch` and reach the caller.
      return { status: 'ok', data: await readPlaylist(playlistId) }
    } catch (error) {
      return { status: goneBy(error) }
    }
  },
  getMyPlaylists: (externalGameId: string) =>
    logged(
      ask('GET /api/playlists/my', { query: { externalGameId } }, { needs: [{ playlistId: '', title: '' }] }),
      'Error fetching my playlists:',
    ),
  getLikedPlaylists: (page = 0, size = 20) =>
    logged(
      ask('GET /api/playlists/liked', { query: { page, size } }, { needs: [PLAYLIST] }),
      'Error fetching liked playlists:',
    ),
  getPlaylistsContainingExternalGame: (externalGameId: string) =>
    logged(
      ask('GET /api/playlists/containing-external-game/:externalGameId', { externalGameId }, { needs: [PLAYLIST] }),
      'Error fetching playlists containing external game:',
    ),
  /** With the same key it is made once, however often it is asked for. */
  createPlaylist: (fields: PlaylistFields, requestKey: string = crypto.randomUUID()) =>
    logged(
      ask('POST /api/playlists', { body: fields }, { requestKey, needs: FULL_PLAYLIST }),
      'Error creating playlist:',
    ),
  // A second try sends the same fields again and so ends in the same state.
  updatePlaylist: (playlistId: string, fields: PlaylistFields) =>
    logged(
      retryOnceWhenLost(() => ask('PATCH /api/playlists/:playlistId', { playlistId, body: fields }, { needs: {} })),
      'Error updating playlist:',
    ),
  // The position travels in each item's `sortOrder`, so the caller has to number the items; their
  // place in the array is not turned into one here.
  updatePlaylistItems: (playlistId: string, items: readonly (NewItem & { readonly sortOrder: number })[]) =>
    logged(
      retryOnceWhenLost(() => ask('PATCH /api/playlists/:playlistId/items', { playlistId, body: items })),
      'Error updating playlist items:',
    ),
  // A blob has no name, so it is wrapped in a file that takes the given one and keeps the type.
  // The upload gets the long timeout.
  uploadPlaylistCoverImage: (playlistId: string, image: Blob, fileName: string) =>
    logged(
      ask(
        'PATCH /api/playlists/:playlistId/cover-image',
        { playlistId, form: { file: new File([image], fileName, { type: image.type }) } },
        { timeoutMs: LONG_TIMEOUT_MS },
      ),
      'Error uploading playlist cover image:',
    ),
  deletePlaylistCoverImage: (playlistId: string) =>
    logged(
      retryOnceWhenLost(() => ask('DELETE /api/playlists/:playlistId/cover-image', { playlistId })),
      'Error deleting playlist cover image:',
    ),
  /** False when it may still be there. */
  async deletePlaylist(playlistId: string) {
    const isDeleted = await isGone(
      () => ask('DELETE /api/playlists/:playlistId', { playlistId }),
      'Error deleting playlist:',
    )
    // Listeners hear of it only once the playlist is known to be gone. They are not waited for, so
    // a slow one can't hold up the result.
    if (isDeleted) void ownPlaylistChanged.trigger()
    return isDeleted
  },
  // When the first answer is lost, the second try may be refused. That alone does not tell whether
  // the first one got through, so the caller may have to read the playlists again.
  addItemToPlaylist: (playlistId: string, item: NewItem) =>
    logged(
      retryOnceWhenLost(() => ask('POST /api/playlists/:playlistId/items/add', { playlistId, body: item })),
      'Error adding item to playlist:',
    ),
  // The game is named by its external id in the query, not by the id of the playlist item.
  removeItemFromPlaylist: (playlistId: string, externalGameId: string) =>
    logged(
      retryOnceWhenLost(() =>
        ask('DELETE /api/playlists/:playlistId/items/remove', { playlistId, query: { externalGameId } }),
      ),
      'Error removing item from playlist:',
    ),
  likePlaylist: (playlistId: string) =>
    logged(
      retryOnceWhenLost(() => ask('POST /api/playlists/:playlistId/like', { playlistId, body: {} })),
      'Error liking playlist:',
    ),
  unlikePlaylist: (playlistId: string) =>
    logged(
      retryOnceWhenLost(() => ask('DELETE /api/playlists/:playlistId/like', { playlistId })),
      'Error unliking playlist:',
    ),
})
