import { createBatchQueue } from '../../core/service/batch-queue.ts'
import { authJsonConfig } from '../../core/service/http.ts'
import { onSessionEnd } from '../../core/session/teardown.ts'

const queue = createBatchQueue<{ targetUserId: string }>({
  name: 'Profile visit',
  path: '/api/profile-visits',
  field: 'visits',
  headers: authJsonConfig,
})
// Whoever signs in next would have made these visits.
onSessionEnd('profile visits', queue.clear)

export const recordProfileVisit = (targetUserId: string) => queue.add({ targetUserId })
