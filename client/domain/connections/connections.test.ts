/*
 * Runs the connection store against a faked service and feeds it stream events, to show that the
 * count of waiting requests and the list of notifications keep up with both. Each test sets up a
 * fresh Pinia first, so that no count or cached state carries over.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { fakeService } from '../../test/fakes.ts'
import { useFollowStore } from '../follows/index.ts'
import { useNotificationStore } from '../notifications/notification-store.ts'
import { announceStreamEvent } from '../notifications/stream-events.ts'
import { useConnectionStore } from './connection-store.ts'

const COUNT = 'GET /api/connections/requests/incoming/count'

const hear = (type: string, metadata: Record<string, string>) => announceStreamEvent({ type, metadata })

test('the count of waiting requests follows the news and the player’s own answers', async () => {
  setActivePinia(createPinia())
  const { answers } = fakeService({ [COUNT]: { count: 1 }, 'POST /api/connections/requests/r1/accept': {} })
  const store = useConnectionStore()
  await store.fetchPendingIncomingCount()
  // The second read fails, and the count of 1 from the first one has to survive it.
  answers[COUNT] = 500
  await store.fetchPendingIncomingCount()
  expect(store.pendingIncomingCount).toBe(1)

  hear('CONNECTION_REQUEST', { requestId: 'r2' })
  hear('CONNECTION_REQUEST', { requestId: 'r3' })
  hear('CONNECTION_REQUEST_CANCELED', { requestId: 'r3' })
  // This cancellation is about a request of the player's own, so it must not lower the count: 1 +
  // 2 - 1 leaves 2.
  hear('CONNECTION_REQUEST_CANCELED', { requestId: 'own', reason: 'denied', otherUserId: 'juno' })
  expect(store.pendingIncomingCount).toBe(2)

  await store.acceptRequest('r1', 'okto')
  expect([store.pendingIncomingCount, useFollowStore().followRevision]).toEqual([1, 1])
  // The denial rejects before the store reaches its decrement, so the count stays at 1.
  await expect(store.denyRequest('gone', 'okto')).rejects.toMatchObject({ status: 404 })
  expect(store.pendingIncomingCount).toBe(1)
})

test('a request that is repeated without a notice comes into the list of notifications', async () => {
  setActivePinia(createPinia())
  const items = [{ id: 'n1', type: 'CONNECTION_REQUEST', metadata: { requestId: 'r5' } }]
  fakeService({ 'GET /api/notifications?filter=ALL': { items, unreadCount: 1 } })
  announceStreamEvent({ type: 'CONNECTION_REQUEST', metadata: { requestId: 'r5' }, dismissedAt: '2027-01-01' })
  await expect.poll(() => useNotificationStore().unreadCount).toBe(1)
})
