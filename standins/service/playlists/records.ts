import type { Named } from '../people/named.ts'

export interface Playlist {
  playlistId: string
  ownerId: string
  /** The owner's id and the key of the request that created the playlist, to recognise a repeated one. */
  requestKey?: string | undefined
  title: string
  description?: string | undefined
  /** The players whom the description names. */
  named?: readonly Named[] | undefined
  isPrivate: boolean
  /** Staff have closed the playlist to changes and comments. */
  locked: boolean
  cover?: string | undefined
  /** In the order chosen by the owner. */
  items: readonly PlaylistItem[]
  likerIds: readonly string[]
  createdAt: string
  updatedAt: string
}

export interface PlaylistItem {
  playlistItemId: string
  externalGameId: string
  title: string
}

export const MAX_ITEMS = 300
