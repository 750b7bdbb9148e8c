import { ask } from '../../core/service/ask.ts'
import { createBatchQueue } from '../../core/service/batch-queue.ts'
import { onSessionEnd } from '../../core/session/teardown.ts'

const queue = createBatchQueue<{ targetUserId: string }>({
  name: 'Profile visit',
  send: (visits, options) => ask('POST /api/profile-visits', { body: { visits } }, options),
})
// Otherwise, these visits would count for the next player who signs in.
onSessionEnd('profile visits', queue.clear)

export const recordProfileVisit = (targetUserId: string) => queue.add({ targetUserId })
