import { api, optionalAuthJsonConfig } from './http.ts'
import type { Page, ReadResult } from './page.ts'
import { orNull, readResult } from './quiet.ts'

/** What players can look through, by the service's names. */
type BrowseKind = 'posts' | 'users' | 'playlists' | 'reviews' | 'articles' | 'styles'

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

/** A game of which there is something to see. */
export interface BrowsedGame {
  readonly externalGameId: string
  readonly name: string
  readonly count: number
}

/** One page of what the community has made. */
export const browseCommunity = <Item>(
  kind: BrowseKind,
  { page, size, sort, scope, search, games }: BrowseQuery,
): Promise<ReadResult<Page<Item>>> =>
  readResult(
    api.get(`/api/community/browse/${kind}`, {
      ...optionalAuthJsonConfig(),
      query: {
        page,
        size,
        sort,
        scope: scope ?? undefined,
        search: search?.trim() || undefined,
        games: games?.join(',') || undefined,
      },
    }),
    `Error browsing community ${kind}:`,
  )

/** Null when they can't be read. */
export const browseGames = (
  kind: 'posts' | 'playlists' | 'reviews',
  search: string,
): Promise<readonly BrowsedGame[] | null> =>
  orNull(
    api.get(`/api/community/browse/${kind}/games`, {
      ...optionalAuthJsonConfig(),
      query: { search: search.trim() || undefined },
    }),
    `Error loading ${kind} games:`,
  )
