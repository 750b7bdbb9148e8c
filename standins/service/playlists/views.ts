/*
 * Turns a stored playlist into what clients get: a summary for lists, and a view that adds the
 * items and the font of the owner. playlistView spreads the summary first and then replaces its
 * user, so a field added to the summary appears in both. Games are looked up in the catalogue on
 * each call; one that isn't found leaves the preview but stays among the items with externalGame
 * null.
 */
import { talkView } from '../comments/views.ts'
import { findGameById } from '../games/catalogue.ts'
import { gamePicture, gameView } from '../games/views.ts'
import { mentionsIn } from '../people/named.ts'
import type { Viewer } from '../people/records.ts'
import type { Service } from '../topics.ts'
import { MAX_ITEMS, type Playlist } from './records.ts'

const PREVIEW_GAMES = 4

type Topics = Pick<Service, 'files' | 'people' | 'comments' | 'url'>

export function playlistSummary(topics: Topics, playlist: Playlist, viewer: Viewer) {
  const { files, people } = topics
  const { playlistId, title, description, isPrivate, locked, cover, items, likerIds, createdAt, updatedAt } = playlist
  // The first four are taken before the lookup, so a game that isn't found makes the preview
  // shorter and isn't replaced by the fifth.
  const previewGames = items.slice(0, PREVIEW_GAMES).flatMap(({ externalGameId }) => {
    const game = findGameById(externalGameId)
    return game ? [{ externalGameId, name: game.name, imageUrl: gamePicture(files, game) }] : []
  })
  // Without a cover of its own the playlist shows the first preview game's picture, or null if
  // there is none. A locked playlist has null as its comment count, not 0.
  return {
    playlistId,
    title,
    description,
    descriptionMentions: mentionsIn(people, description, playlist.named),
    private: isPrivate,
    locked,
    coverImageLink: cover ? files.address(cover) : (previewGames[0]?.imageUrl ?? null),
    hasCustomCoverImage: cover !== undefined,
    itemCount: items.length,
    itemLimit: MAX_ITEMS,
    previewGames,
    likeCount: likerIds.length,
    likedByCurrentUser: viewer !== undefined && likerIds.includes(viewer.userId),
    commentCount: locked ? null : talkView(topics, { type: 'PLAYLIST', id: playlistId }, viewer).commentCount,
    createdAt,
    updatedAt,
    user: people.ownerCard(playlist.ownerId),
  }
}

/** A playlist with its games, and the font of its owner's profile. */
export const playlistView = (topics: Topics & Pick<Service, 'profiles'>, playlist: Playlist, viewer: Viewer) => ({
  ...playlistSummary(topics, playlist, viewer),
  user: {
    ...topics.people.ownerCard(playlist.ownerId),
    customFont: topics.profiles.pageOf(playlist.ownerId).theme?.customFont ?? null,
  },
  items: playlist.items.map(({ playlistItemId, externalGameId, title }, sortOrder) => {
    const game = findGameById(externalGameId)
    return { playlistItemId, sortOrder, title, externalGame: game ? gameView(topics.files, game) : null }
  }),
})
