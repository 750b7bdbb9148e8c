/*
 * Asks the service for search results, across several kinds of records or for games alone. A
 * global search first looks for a running one under the same key, made of the sign-in state and
 * the query, and only a new one enters the spaced queue. The game search uses neither: it goes out
 * at once, as a guest, one page at a time.
 */
import type { SearchResult } from '../../../shared/service/search.ts'
import { createSharedTasks } from '../../../shared/shared-tasks.ts'
import { ask } from '../../core/service/ask.ts'
import { optionalAuthConfig } from '../../core/service/http.ts'
import { logged } from '../../core/service/quiet.ts'
import { GAME, PERSON, PLAYLIST, POST, RATING } from '../../core/service/record-needs.ts'
import { createSpacedQueue } from '../../core/service/spaced-queue.ts'
import type { Game } from '../games/game.ts'
import { gamesOf } from '../games/games-api.ts'

export type { SearchResult } from '../../../shared/service/search.ts'

const GAP_MS = 300
const HIT = { externalGame: { nothingOr: GAME } } as const
const RESULT = {
  users: [PERSON],
  posts: [POST],
  playlists: [PLAYLIST],
  reviews: [RATING],
  hashtags: [''],
  unifiedGames: { nothingOr: [HIT] },
  externalGames: { nothingOr: [GAME] },
} as const

/**
 * One queue for the whole module, so searches for different queries wait for each other too.
 */
const inTurn = createSpacedQueue(GAP_MS)
const running = createSharedTasks<SearchResult>()

/** Searches run one after another. A repeated search shares the result of the one that is running. */
export const globalSearch = (query: string): Promise<SearchResult> =>
  running.share(JSON.stringify([optionalAuthConfig(), query]), () => {
    // Queued inside the callback, so a search that joins a running one takes no turn.
    const search = inTurn(() => ask('GET /api/search/global', { query: { query } }, { needs: RESULT }))
    return logged(search, 'Error performing global search:')
  })

export async function searchGames(query: string, page: number, size: number): Promise<Game[]> {
  const search = ask('GET /api/games/search/unified', { query: { query, page, size } }, { asGuest: true, needs: [HIT] })
  return gamesOf(await logged(search, 'Error searching games:'))
}
