import { api, failureText, path } from '../../core/service/http.ts'

/** A game as the service's catalogue and the stores know it. */
export interface ExternalGame {
  externalGameId: string
  name: string
  source: string
  storeId: string | null
  storeLink: string | null
  storeImageUrl: string | null
  iconUrl: string | null
  platforms?: readonly Pick<ExternalGame, 'externalGameId' | 'source' | 'storeId' | 'storeLink'>[]
}

/** What is known of one name; `iconPending` while its icon is still being made. */
export type GameMatch = Partial<Pick<ExternalGame, 'externalGameId' | 'name' | 'storeImageUrl' | 'iconUrl'>> & {
  iconPending?: boolean
}

export const useGamesApi = () => ({
  getExternalGame: (id: string) => api.get<ExternalGame>(path`/api/games/external/${id}`),

  getExternalGames: (page = 0, size = 20, source?: string) =>
    api.get('/api/games/external', { query: { page, size, source: source || undefined } }),

  searchExternalGames: (query: string, source?: string) =>
    api.get<readonly ExternalGame[]>('/api/games/external/search', { query: { query, source: source || undefined } }),

  /** Never fails: a search without an answer found nothing. */
  async searchGamesUnified(
    query: string,
    page = 0,
    size = 10,
  ): Promise<readonly { externalGame: ExternalGame | null }[]> {
    try {
      return await api.get('/api/games/search/unified', { query: { query, page, size } })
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
