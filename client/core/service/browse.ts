import type { BrowsedGame, BrowseFields } from '../../../shared/service/search.ts'
import { ask } from './ask.ts'
import { orNull, readResult } from './quiet.ts'
import { PERSON, PLAYLIST, POST, REVIEW } from './record-needs.ts'

export interface BrowseQuery {
  readonly page: number
  readonly size: number
  readonly sort: string
  /** Whose things; where everybody's are shown there is no choice. */
  readonly scope?: string | null
  readonly search?: string
  /** Only what is about one of these games. */
  readonly games?: readonly string[]
}

const asked = ({ scope, search, games, ...query }: BrowseQuery): { query: BrowseFields } => ({
  query: {
    ...query,
    scope: scope ?? undefined,
    search: search?.trim() || undefined,
    games: games?.join(',') || undefined,
  },
})

// Each answers one page of what the community has made.

export const browsePosts = (query: BrowseQuery) =>
  readResult(
    ask('GET /api/community/browse/posts', asked(query), { needs: { content: [POST] } }),
    'Error browsing community posts:',
  )

export const browseUsers = (query: BrowseQuery) =>
  readResult(
    ask('GET /api/community/browse/users', asked(query), { needs: { content: [{ user: PERSON }] } }),
    'Error browsing community users:',
  )

export const browsePlaylists = (query: BrowseQuery) =>
  readResult(
    ask('GET /api/community/browse/playlists', asked(query), { needs: { content: [PLAYLIST] } }),
    'Error browsing community playlists:',
  )

export const browseReviews = (query: BrowseQuery) =>
  readResult(
    ask('GET /api/community/browse/reviews', asked(query), { needs: { content: [REVIEW] } }),
    'Error browsing community reviews:',
  )

/** The games that they are about. Null when they can't be read. */
export const browseGames = (
  kind: 'posts' | 'playlists' | 'reviews',
  search: string,
): Promise<readonly BrowsedGame[] | null> =>
  orNull(
    ask(
      `GET /api/community/browse/${kind}/games`,
      { query: { search: search.trim() || undefined } },
      { needs: [{ externalGameId: '', name: '', count: 0 }] },
    ),
    `Error loading ${kind} games:`,
  )
