/*
 * Sends changes to a player's profile theme and wishes for a generated one, the changes through a
 * queue that spaces them, the generation directly with a long timeout, and both under an error
 * text of their own.
 */
import type { ThemeFields, ThemeWish } from '../../../../shared/service/profiles.ts'
import { ask } from '../../../core/service/ask.ts'
import { LONG_TIMEOUT_MS } from '../../../core/service/http.ts'
import { logged } from '../../../core/service/quiet.ts'
import { createSpacedQueue } from '../../../core/service/spaced-queue.ts'

export type { ThemeWish } from '../../../../shared/service/profiles.ts'

const CHANGE_GAP_MS = 250
/**
 * Made once for the module, so changes from different callers share one queue.
 */
const inTurn = createSpacedQueue(CHANGE_GAP_MS)

/** The theme of the signed-in player's profile. Every call fails with what the service said. */
export const profileThemeApi = {
  update: (userId: string, changes: ThemeFields) =>
    logged(
      inTurn(() => ask('PATCH /api/users/:userId/profile/theme', { userId, body: changes }, { needs: {} })),
      'Error updating profile theme:',
    ),
  generate: (userId: string, wish: ThemeWish) =>
    logged(
      ask(
        'POST /api/users/:userId/profile/theme/generate',
        { userId, body: wish },
        { needs: {}, timeoutMs: LONG_TIMEOUT_MS },
      ),
      'Error generating profile theme:',
    ),
}
