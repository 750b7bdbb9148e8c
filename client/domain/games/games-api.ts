/*
 * Wraps the service's game endpoints, each of which may be called as a guest. Most return the
 * answer as it comes, but the unified search unwraps its hits into games and falls back to an
 * empty list, so its callers can't tell a failure from a search without hits. The batch search
 * instead rejects on failure, which lets callers try again.
 */
import type { GameHit, GameMatch } from '../../../shared/service/games.ts'
import { ask } from '../../core/service/ask.ts'
import { quietly } from '../../core/service/quiet.ts'
import { GAME } from '../../core/service/record-needs.ts'
import type { Game } from './game.ts'

export type { GameHit, GameMatch } from '../../../shared/service/games.ts'

/**
 * A hit may carry no game; it adds nothing to the list, so there can be fewer games than hits.
 */
export const gamesOf = (hits: readonly GameHit[]): Game[] => hits.flatMap(({ externalGame }) => externalGame ?? [])

/** The catalogue is open to everyone. */
const LIST = { asGuest: true, needs: [GAME] } as const

/** Every call but `searchGamesUnified` fails as the service says. */
export const useGamesApi = () => ({
  getExternalGame: (externalGameId: string) =>
    ask('GET /api/games/external/:externalGameId', { externalGameId }, { asGuest: true, needs: GAME }),

  // Pages count from 0.
  getExternalGames: (page = 0, size = 20, source?: string) =>
    ask('GET /api/games/external', { query: { page, size, source } }, LIST),

  searchExternalGames: (query: string, source?: string) =>
    ask('GET /api/games/external/search', { query: { query, source } }, LIST),

  /** A search without an answer found nothing. */
  searchGamesUnified: (query: string, page = 0, size = 10) =>
    quietly(
      ask(
        'GET /api/games/search/unified',
        { query: { query, page, size } },
        { asGuest: true, needs: [{ externalGame: { nothingOr: GAME } }] },
      ).then(gamesOf),
      'Error searching games:',
      (): Game[] => [],
    ),

  /** Answers by name; names that nobody knows are left out. */
  async searchExternalGamesBatch(
    names: readonly string[],
    { unmatchedIcons = false } = {},
  ): Promise<Readonly<Record<string, GameMatch>>> {
    // No names need no request.
    if (names.length === 0) return {}
    // False is passed on as undefined, so the query holds this flag only when it is wanted.
    const query = { unmatchedIcons: unmatchedIcons || undefined }
    return ask('POST /api/games/external/search/batch', { query, body: names }, { asGuest: true, needs: {} })
  },
})
