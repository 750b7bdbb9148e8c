import { ask } from '../../core/service/ask.ts'
import { createBatchQueue } from '../../core/service/batch-queue.ts'
import { onSessionEnd } from '../../core/session/teardown.ts'

const queue = createBatchQueue<{ targetUserId: string }>({
  name: 'Profile visit',
  send: (visits, options) => ask('POST /api/profile-visits', { body: { visits } }, options),
})
// Whoever signs in next would have made these visits.
onSessionEnd('profile visits', queue.clear)

export const recordProfileVisit = (targetUserId: string) => queue.add({ targetUserId })
