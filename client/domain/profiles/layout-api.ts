/*
 * Sends the order of a profile's boxes and that of its shared blocks to the same path, told apart
 * only by the query `view: 'SHARED'`.
 */
import type { SharedBlockLayout, WidgetLayout } from '../../../shared/service/profiles.ts'
import { ask } from '../../core/service/ask.ts'
import { logged } from '../../core/service/quiet.ts'
import { createSpacedQueue } from '../../core/service/spaced-queue.ts'

const CHANGE_GAP_MS = 250
/**
 * Both calls share this one queue, so a change of the boxes and one of the shared blocks take
 * turns too. It is handed functions, since a request already begun could not wait.
 */
const inTurn = createSpacedQueue(CHANGE_GAP_MS)

/** How the signed-in player's profile is arranged. Every call fails with what the service said. */
export const profileLayoutApi = {
  updateBoxes: (userId: string, boxes: readonly WidgetLayout[]) =>
    logged(
      inTurn(() => ask('PATCH /api/users/:userId/profile/widget-layout', { userId, body: boxes })),
      'Error updating profile layout:',
    ),
  updateSharedBlocks: (userId: string, blocks: readonly SharedBlockLayout[]) =>
    logged(
      inTurn(() =>
        ask('PATCH /api/users/:userId/profile/widget-layout', { userId, body: blocks, query: { view: 'SHARED' } }),
      ),
      'Error updating shared profile layout:',
    ),
}
