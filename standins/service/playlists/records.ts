import type { Named } from '../people/named.ts'

export interface Playlist {
  playlistId: string
  ownerId: string
  /** The key of the request that made it, behind its player's id. */
  requestKey?: string | undefined
  title: string
  description?: string | undefined
  /** In its description. */
  named?: readonly Named[] | undefined
  isPrivate: boolean
  /** Staff closed it to changes and comments. */
  locked: boolean
  cover?: string | undefined
  /** In their order. */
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
