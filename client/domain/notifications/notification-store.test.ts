/*
 * Drives the notification store through its public methods with a fake service and checks the
 * list, the unread count, the notices and the requests. Many tests leave a page load unfinished on
 * purpose, then let stream events or the player's actions come in between, and await the load
 * last. The final tests cover preferences and the links of notifications.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { toastBus, type ToastMessage } from '../../core/toast/toast-bus.ts'
import { fakeService } from '../../test/fakes.ts'
import './announce.ts' // the store fetches it with the first notice
import { notificationLink } from './notification-kinds.ts'
import { useNotificationStore } from './notification-store.ts'

/**
 * An unread notification by default; `more` overrides any field.
 */
const row = (id: string, more = {}) => ({ id, type: 'POST_LIKED', metadata: {}, readAt: null, ...more })
/**
 * The unread count is simply the number of items given, as the rows here are unread.
 */
const pageOf = (...items: object[]) => ({ items, nextCursor: null, hasMore: false, unreadCount: items.length })

// A new pinia gives each test its own store, with its own counters and queues inside.
beforeEach(() => setActivePinia(createPinia()))

function shownToasts() {
  const toasts: ToastMessage[] = []
  // Listens until `off` is called, so a test that uses it has to call that.
  const { off } = toastBus.add.on((toast) => void toasts.push(toast))
  return { toasts, off }
}

test('an answer for the filter before changes nothing', async () => {
  let answerOld: ((page: Response) => void) | undefined
  fakeService({ 'GET /api/notifications?filter=UNREAD': pageOf(row('unread')) })
  // Keeps the fetch in use before the stub below, which would call itself if it used the global
  // name.
  const quick = fetch
  vi.stubGlobal('fetch', (url: string, request: RequestInit) =>
    url.endsWith('filter=ALL') ? new Promise<Response>((answer) => (answerOld = answer)) : quick(url, request),
  )
  const store = useNotificationStore()
  const first = store.fetchFirstPage()
  await store.setFilter('UNREAD')
  // The old answer comes after the new filter's page is in, and its two rows must not show up.
  answerOld?.(Response.json(pageOf(row('a'), row('b'))))
  await first
  expect(store.items.map(({ id }) => id)).toEqual(['unread'])
  expect([store.unreadCount, store.loading]).toEqual([1, false])
})

test('what arrives while a page loads is kept; a repeated event counts once', async () => {
  fakeService({ 'GET /api/notifications?filter=ALL': pageOf(row('old')) })
  const store = useNotificationStore()
  const loading = store.fetchFirstPage()
  store.handleSseEvent(row('new'))
  store.handleSseEvent(row('new'))
  await loading
  // By now the page has brought 'old', so this event is a repeat. The count is 1 from the page
  // plus 1 for 'new'.
  store.handleSseEvent(row('old'))
  expect(store.items.map(({ id }) => id)).toEqual(['new', 'old'])
  expect(store.unreadCount).toBe(2)
})

test('what the player has read stays read, though a page on its way does not know of it', async () => {
  const service = fakeService({
    'GET /api/notifications?filter=ALL': pageOf(row('a'), row('b'), row('c')),
    'PATCH /api/notifications/a/read': {},
    'DELETE /api/notifications/b': {},
  })
  const store = useNotificationStore()
  await store.fetchFirstPage()
  // Not awaited, so both changes below happen while a page is loading that still has all three as
  // unread.
  const loading = store.fetchFirstPage()
  void store.markRead('a')
  void store.dismiss('b')
  await loading
  // The page says 3 unread; repeating the two changes on it takes off one each, which leaves 'c'.
  expect([store.unreadItems.map(({ id }) => id), store.unreadCount]).toEqual([['c'], 1])
  expect(['PATCH /api/notifications/a/read', 'DELETE /api/notifications/b'].map(service.count)).toEqual([1, 1])
})

test('what comes after the player has read all is new, though a page is still on its way', async () => {
  fakeService({
    'GET /api/notifications?filter=ALL': pageOf(row('old')),
    'PATCH /api/notifications/read-all': {},
  })
  const store = useNotificationStore()
  const loading = store.fetchFirstPage()
  store.handleSseEvent(row('seen'))
  void store.markAllRead()
  // Arrives after everything was marked as read, so it has to stay unread when that change is
  // repeated on the page.
  store.handleSseEvent(row('new'))
  await loading
  expect([store.unreadItems.map(({ id }) => id), store.unreadCount]).toEqual([['new'], 1])
})

test('what a page already counts is not counted again, though it stands on a later one', async () => {
  fakeService({ 'GET /api/notifications?filter=ALL': pageOf(row('newest')) })
  const store = useNotificationStore()
  const loading = store.fetchFirstPage()
  // Newest ends up first, and the page knows it. So 'older' counts as included too, and the page's
  // count of 1 stands.
  for (const id of ['older', 'newest']) store.handleSseEvent(row(id))
  await loading
  expect(store.unreadCount).toBe(1)
})

test('notices follow the player’s choices and never come empty', async () => {
  fakeService({
    'GET /api/notifications/preferences': { rows: [{ type: 'NEW_FOLLOWER', inAppEnabled: false }] },
  })
  const { toasts, off } = shownToasts()
  const store = useNotificationStore()
  await store.fetchPreferences()
  const metadata = { actorUserId: 'u2', actorDisplayName: 'Tamsin' }
  store.handleSseEvent({ type: 'NEW_FOLLOWER', title: 'Tamsin follows you', metadata })
  store.handleSseEvent({ type: 'CONNECTION_REQUEST', title: 'Tamsin asks to follow you', metadata })
  const again = { type: 'CONNECTION_REQUEST', title: 'Tamsin asks again', metadata, dismissedAt: '2027-01-01' }
  // Already dismissed, so it is neither listed, counted nor announced.
  store.handleSseEvent(again)
  store.handleSseEvent({ type: 'USER_UPDATED' })
  // The code for notices is imported on first use, so the toast comes some time after the event.
  await vi.waitUntil(() => toasts.length > 0)
  off()
  expect(toasts.map(({ summary }) => summary)).toEqual(['Tamsin asks to follow you'])
  // The follower counts although its notice is switched off: the preference silences the notice,
  // not the list.
  expect(store.unreadCount).toBe(2)
  expect(store.items[0]?.actor?.displayName).toBe('Tamsin')
})

test('a choice leaves alone what another machine has chosen since', async () => {
  const stored = { type: 'NEW_FOLLOWER', inAppEnabled: true, emailEnabled: true }
  const PREFERENCES = '/api/notifications/preferences'
  const { answers, calls } = fakeService({
    [`GET ${PREFERENCES}`]: { rows: [stored] },
    [`PATCH ${PREFERENCES}`]: { rows: [] },
  })
  const store = useNotificationStore()
  await store.fetchPreferences()
  // Plays the other machine: the service now holds a value that the store has not seen.
  answers[`GET ${PREFERENCES}`] = { rows: [{ ...stored, emailEnabled: false }] }
  await store.updatePreferences(({ rows }) => [{ ...rows[0]!, inAppEnabled: false }])
  // The update carries the e-mail choice from the fresh read, not the one that was fetched first.
  expect(JSON.parse(String(calls.at(-1)?.body))).toEqual({
    updates: [{ ...stored, inAppEnabled: false, emailEnabled: false }],
  })
})

test.each([
  ['POST_LIKED', { deeplink: '/posts/7' }, '/posts/7'],
  ['POST_LIKED', {}, '/feed'],
  ['COMMENT_REPLIED', { targetType: 'RATING', targetSlug: 'saltmere' }, '/reviews/saltmere'],
  ['MENTIONED_IN_CONTENT', { targetType: 'ACTIVITY' }, '/activities'],
  ['LIKED_GAME_PRICE_DROP', { gameType: 'EXTERNAL', pathlumeEligible: 'true', gameId: '4' }, '/games/external/4'],
  ['CONNECTION_REMOVED', {}, undefined],
])('%s with %j leads to %s', (type, metadata, link) => {
  expect(notificationLink({ type, metadata })).toBe(link)
})
