import { createSharedTasks } from '../../../shared/shared-tasks.ts'
import { api, optionalAuthJsonConfig } from '../../core/service/http.ts'
import { logged } from '../../core/service/quiet.ts'
import { createSpacedQueue } from '../../core/service/spaced-queue.ts'
import type { Game } from '../games/game.ts'
import { type GameHit, gamesOf } from '../games/games-api.ts'
import type { Person } from '../people/person.ts'

const GAP_MS = 300

/** What a search over everything finds. The games come in one of two forms. */
export interface SearchResult {
  readonly users: readonly Person[]
  readonly posts: readonly unknown[]
  readonly playlists: readonly unknown[]
  readonly reviews: readonly unknown[]
  readonly hashtags: readonly string[]
  readonly unifiedGames?: readonly GameHit[]
  readonly externalGames?: readonly Game[]
}

const inTurn = createSpacedQueue(GAP_MS)
const running = createSharedTasks<SearchResult>()

/** Searches go out one after another; one that is asked for again while it runs is made once. */
export function globalSearch(query: string): Promise<SearchResult> {
  const options = optionalAuthJsonConfig()
  return running.share(JSON.stringify([options.headers, query]), () => {
    const search = inTurn(() => api.get<SearchResult>('/api/search/global', { ...options, query: { query } }))
    return logged(search, 'Error performing global search:')
  })
}

export async function searchGames(query: string, page: number, size: number): Promise<Game[]> {
  const search = api.get<readonly GameHit[]>('/api/games/search/unified', { query: { query, page, size } })
  return gamesOf(await logged(search, 'Error searching games:'))
}
