/*
 * Keeps the playlists in a store table keyed by playlistId and decides who may see each one.
 * maySee is the rule for visibility: visibleTo filters by it, and findFor turns a refusal into an
 * error unless the viewer may review the playlist. get, keptBy and madeBy skip that rule, so their
 * results say nothing about what a viewer may see. Edits and likes put a fresh copy, so a playlist
 * that a caller already holds keeps its old values.
 */
import type { Store } from '../data/store.ts'
import { forbidden, notFound } from '../http/refusal.ts'
import type { ContentReports } from '../moderation/content-reports.ts'
import type { People } from '../people/people.ts'
import type { Player, Viewer } from '../people/records.ts'
import type { Playlist } from './records.ts'
import { samplePlaylists } from './samples.ts'

export type Playlists = ReturnType<typeof createPlaylists>

interface PlaylistsOptions {
  store: Store
  people: People
  contentReports: ContentReports
  now: () => number
}

/** Players' lists of games. Private ones are only visible to their owner. */
export function createPlaylists({ store, people, contentReports, now }: PlaylistsOptions) {
  const playlists = store.table<Playlist>('playlists', ({ playlistId }) => playlistId, samplePlaylists)

  // Owners skip the privacy check, but not the one for withheld content, which is told that the
  // viewer is the owner.
  function maySee(viewer: Viewer, { ownerId, isPrivate, playlistId }: Playlist) {
    const isOwn = viewer?.userId === ownerId
    const mayRead = isOwn || (!isPrivate && people.mayRead(viewer, ownerId))
    return mayRead && !contentReports.isWithheld('PLAYLIST', playlistId, { isOwn })
  }

  /** The last changed ones come first. */
  const visibleTo = (viewer: Viewer) =>
    playlists.filter((playlist) => maySee(viewer, playlist)).toSorted((a, b) => b.updatedAt.localeCompare(a.updatedAt))

  function findFor(viewer: Viewer, playlistId: string) {
    const found = playlists.get(playlistId)
    if (!found) throw notFound('playlist')
    if (maySee(viewer, found) || contentReports.mayReview(viewer, 'PLAYLIST', playlistId)) return found
    // The refusal says that a playlist is private only if the viewer may see its owner and it
    // isn't withheld. Otherwise the answer is the same as for an unknown id, so it doesn't give
    // away that the playlist exists.
    const isKept = people.maySee(viewer, found.ownerId) && !contentReports.isWithheld('PLAYLIST', playlistId)
    throw isKept ? forbidden('This playlist is private') : notFound('playlist')
  }

  return {
    findFor,
    /** For moderation: finds the playlist whoever may see it. */
    get: (playlistId: string) => playlists.get(playlistId),
    visibleTo,
    ownedBy: (player: Player) => visibleTo(player).filter(({ ownerId }) => ownerId === player.userId),
    /** All playlists of the player, including those that staff have taken down. */
    keptBy: ({ userId }: Player) => playlists.filter(({ ownerId }) => ownerId === userId),
    findOwn(player: Player, playlistId: string) {
      const found = findFor(player, playlistId)
      // Reached when the player may see or review somebody else's playlist.
      if (found.ownerId !== player.userId) throw forbidden('This playlist is not yours')
      return found
    },
    madeBy: (requestKey: string) => playlists.find((playlist) => playlist.requestKey === requestKey),
    add: (playlist: Playlist) => playlists.put(playlist),
    /** Changes the playlist and its time. Likes don't change the time. */
    edit: (playlist: Playlist, fields: Partial<Playlist>) =>
      playlists.put({ ...playlist, ...fields, updatedAt: new Date(now()).toISOString() }),
    setLiked(playlist: Playlist, { userId }: Player, isLiked: boolean) {
      // The player's id is taken out first, so a second like can't count twice: [a, b] liked by a
      // becomes [b, a], still two.
      const others = playlist.likerIds.filter((id) => id !== userId)
      return playlists.put({ ...playlist, likerIds: isLiked ? [...others, userId] : others })
    },
    remove({ playlistId }: Playlist) {
      playlists.remove((each) => each.playlistId === playlistId)
    },
  }
}
