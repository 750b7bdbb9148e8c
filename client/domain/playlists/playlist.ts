/*
 * Gives a playlist item its title and a playlist its limit, with fallbacks.
 */
import type { PlaylistItem } from '../../../shared/service/playlists.ts'

export type { FullPlaylist, OwnPlaylist, Playlist, PlaylistItem } from '../../../shared/service/playlists.ts'

export const itemTitle = ({ title, externalGame }: PlaylistItem) => title || externalGame?.name || ''

/**
 * Also used for a limit of 0.
 */
const USUAL_LIMIT = 300

/** How many games a playlist may hold. */
export const playlistLimit = (itemLimit: number | null | undefined) => itemLimit || USUAL_LIMIT
