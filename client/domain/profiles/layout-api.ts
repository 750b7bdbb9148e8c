import { api, authJsonConfig, path } from '../../core/service/http.ts'
import { createSpacedQueue } from '../../core/service/spaced-queue.ts'
import type { SharedBlockLayout, WidgetLayout } from './profile.ts'

const CHANGE_GAP_MS = 250
const inTurn = createSpacedQueue(CHANGE_GAP_MS)

/** How the signed-in player's profile is arranged. Every call fails with what the service said. */
export const profileLayoutApi = {
  updateBoxes: (userId: string, boxes: readonly WidgetLayout[]) =>
    inTurn(() => api.patch(path`/api/users/${userId}/profile/widget-layout`, boxes, authJsonConfig())),
  updateSharedBlocks: (userId: string, blocks: readonly SharedBlockLayout[]) =>
    inTurn(() =>
      api.patch(path`/api/users/${userId}/profile/widget-layout`, blocks, {
        ...authJsonConfig(),
        query: { view: 'SHARED' },
      }),
    ),
}
