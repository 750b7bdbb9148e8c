/*
 * Wraps the service's requests for games in plain functions that keep no state of their own.
 * Failures reach the caller, except in the unified search, which turns them into an empty result.
 */
import { api, failureText, path } from '../../core/http.ts'

/** A game of the catalogue, as the service describes it; screens name the further fields that they read. */
export interface ExternalGame {
  externalGameId: string
  name: string
  source: string
}

export const useExternalGamesApi = () => ({
  getExternalGame: (id: string) => api.get<ExternalGame>(path`/api/games/external/${id}`),

  async searchGamesUnified(query: string, page = 0, size = 10): Promise<unknown> {
    try {
      return await api.get('/api/games/search/unified', { query: { query, page, size } })
    } catch (error) {
      // The caller cannot tell a failed search from one without matches; only the console shows
      // the difference.
      console.error('Error searching games:', failureText(error))
      return []
    }
  },

  // An empty source counts as none: both end up as undefined in the query.
  searchExternalGames: (query: string, source?: string) =>
    api.get<ExternalGame[]>('/api/games/external/search', { query: { query, source: source || undefined } }),

  /** Answers by query. */
  async searchExternalGamesBatch(
    queries: readonly string[],
    { unmatchedIcons = false } = {},
  ): Promise<Record<string, ExternalGame | null>> {
    // With nothing to look up, the answer is known without a request.
    if (queries.length === 0) return {}
    const query = { unmatchedIcons: unmatchedIcons || undefined }
    return api.post('/api/games/external/search/batch', queries, { query })
  },

  getExternalGames: (page = 0, size = 20, source?: string) =>
    api.get('/api/games/external', { query: { page, size, source: source || undefined } }),
})
