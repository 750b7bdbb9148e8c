/*
 * Wraps the Steam showcase endpoints as plain functions and holds no state. Each passes its
 * request to `logged` with an error text of its own, and the object given to `ask` fills the parts
 * of the path that start with a colon. An inventory takes several calls in order:
 * `gatherInventory`, then `getStatus` until it reports completion, then `getInventory`.
 */
import type { NewSteamEntry } from '../../../../../shared/service/integrations.ts'
import { ask } from '../../../../core/service/ask.ts'
import { logged, untilGone } from '../../../../core/service/quiet.ts'

/**
 * These samples are passed as `needs`, inside an array where the answer is a list.
 */
const ENTRY = { steamProfileDataId: '' } as const
const GAME = { gameId: '', gameName: '' } as const
const ITEM = { inventoryItemId: '', inventoryItemName: '' } as const

/** What a profile shows of its player's Steam account. Every call rejects if the service refuses it. */
export const steamShowcaseApi = {
  getGames: (userId: string) =>
    logged(
      ask('GET /api/users/:userId/integrations/steam/showcase/available/games', { userId }, { needs: [GAME] }),
      'Error loading Steam games:',
    ),
  /** Starts loading an inventory from Steam. `getStatus` returns the progress. */
  gatherInventory: (userId: string, appId: string) =>
    logged(
      ask('POST /api/users/:userId/integrations/steam/showcase/available/inventory/:appId/fetch', { userId, appId }),
      'Error starting Steam inventory fetch:',
    ),
  // Only `state` is listed as needed. The item count and the failure reason may be missing, so
  // `useSteamInventories` has a fallback for both.
  getStatus: (userId: string, appId: string) =>
    logged(
      ask(
        'GET /api/users/:userId/integrations/steam/showcase/available/inventory/:appId/status',
        { userId, appId },
        { needs: { state: '' } },
      ),
      'Error reading Steam inventory status:',
    ),
  getInventory: (userId: string, appId: string) =>
    logged(
      ask(
        'GET /api/users/:userId/integrations/steam/showcase/available/inventory/:appId',
        { userId, appId },
        { needs: [ITEM] },
      ),
      'Error loading Steam inventory:',
    ),
  getShowcase: (userId: string) =>
    logged(
      ask('GET /api/users/:userId/integrations/steam/showcase', { userId }, { needs: [ENTRY] }),
      'Error loading Steam showcase:',
    ),
  add: (userId: string, entry: NewSteamEntry) =>
    logged(
      ask('POST /api/users/:userId/integrations/steam/showcase', { userId, body: entry }, { needs: ENTRY }),
      'Error adding to Steam showcase:',
    ),
  // `untilGone` gets a function instead of a running request, so it decides itself when to send
  // it.
  remove: (userId: string, entryId: string) =>
    logged(
      untilGone(() => ask('DELETE /api/users/:userId/integrations/steam/showcase/:entryId', { userId, entryId })),
      'Error removing from Steam showcase:',
    ),
}
