import { api, failureText, path } from '../../core/service/http.ts'
import type { Game } from './game.ts'

/** What a search of the service finds: not every hit holds a game. */
export interface GameHit {
  readonly externalGame?: Game | null
}

export const gamesOf = (hits: readonly GameHit[]): Game[] => hits.flatMap(({ externalGame }) => externalGame ?? [])

/** What is known of one name; `iconPending` while its icon is still being made. */
export type GameMatch = Partial<Game> & { readonly iconPending?: boolean }

export const useGamesApi = () => ({
  getExternalGame: (id: string) => api.get<Game>(path`/api/games/external/${id}`),

  getExternalGames: (page = 0, size = 20, source?: string) =>
    api.get('/api/games/external', { query: { page, size, source: source || undefined } }),

  searchExternalGames: (query: string, source?: string) =>
    api.get<readonly Game[]>('/api/games/external/search', { query: { query, source: source || undefined } }),

  /** Never fails: a search without an answer found nothing. */
  async searchGamesUnified(query: string, page = 0, size = 10): Promise<readonly Game[]> {
    try {
      return gamesOf(await api.get('/api/games/search/unified', { query: { query, page, size } }))
    } catch (error) {
      console.error('Error searching games:', failureText(error))
      return []
    }
  },

  /** Answers by name; names that nobody knows are left out. */
  async searchExternalGamesBatch(
    names: readonly string[],
    { unmatchedIcons = false } = {},
  ): Promise<Readonly<Record<string, GameMatch>>> {
    if (names.length === 0) return {}
    const query = { unmatchedIcons: unmatchedIcons || undefined }
    return api.post('/api/games/external/search/batch', names, { query })
  },
})
