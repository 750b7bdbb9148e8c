import type { Game } from '../games/game.ts'
import type { Person } from '../people/person.ts'

export interface PlaylistItem {
  readonly playlistItemId: string
  /** From 0. */
  readonly sortOrder: number
  /** What its owner calls the game; its own name stands in. */
  readonly title?: string | null
  readonly externalGame: Game | null
}

/**
 * A player's list of games, as lists of playlists send it. Copies on one screen may share one record, so the fields that
 * readers change are not read-only.
 */
export interface Playlist {
  readonly playlistId: string
  readonly title: string
  readonly description?: string | null
  readonly descriptionMentions?: readonly Person[]
  readonly private: boolean
  /** Closed to changes and comments. */
  readonly locked: boolean
  readonly coverImageLink: string | null
  /** Its owner chose the cover; else it is the first game's picture. */
  readonly hasCustomCoverImage?: boolean
  readonly itemCount: number
  /** Use `playlistLimit`: most have none of their own. */
  readonly itemLimit?: number | null
  /** A few of its games, for a picture of it. */
  readonly previewGames?: readonly (Pick<Game, 'externalGameId' | 'name'> & { readonly imageUrl?: string | null })[]
  likeCount?: number
  likedByCurrentUser?: boolean
  commentCount?: number | null
  readonly createdAt: string
  readonly updatedAt: string
  readonly user: Person
}

/** A playlist that was read by itself: with its games, in their order. */
export interface FullPlaylist extends Playlist {
  readonly items: readonly PlaylistItem[]
  readonly user: Person & {
    /** That of their profile. */
    readonly customFont?: string | null
  }
}

/** One of the signed-in player's own playlists, and whether a certain game is in it. */
export type OwnPlaylist = Pick<
  Playlist,
  'playlistId' | 'title' | 'coverImageLink' | 'private' | 'locked' | 'itemCount' | 'itemLimit'
> & { readonly containsGame: boolean }

export const itemTitle = ({ title, externalGame }: PlaylistItem) => title || externalGame?.name || ''

const USUAL_LIMIT = 300

/** How many games a playlist may hold. */
export const playlistLimit = (itemLimit: number | null | undefined) => itemLimit || USUAL_LIMIT
