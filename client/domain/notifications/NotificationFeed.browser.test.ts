/*
 * Mounts the feed with a fake service and a router whose only page loads slowly, then fills the
 * store with a first page. The tests watch what the feed does by itself after that: asking for
 * older pages, and telling its parent that a click has led elsewhere.
 */
import { mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { afterEach, expect, test, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { fakeService } from '../../test/fakes.ts'
import { testI18n } from '../../test/i18n.ts'
import { useNotificationStore } from './notification-store.ts'
import NotificationFeed from './NotificationFeed.vue'

/**
 * The cursor here has to match the `nextCursor` that the first test hands out.
 */
const NEXT_PAGE = 'GET /api/notifications?cursor=older&filter=ALL'
const SLOW_PAGE_MS = 100
const news = { id: 'n1', type: 'NEWS_DIGEST', title: 'News', body: '', metadata: {}, createdAt: '2026-01-01' }

/**
 * `setTimeout` passes its third argument to `load`, so the route's component arrives after 100 ms
 * and a navigation stays pending that long.
 */
const slowPage = () => new Promise<object>((load) => setTimeout(load, SLOW_PAGE_MS, { render: () => null }))

/**
 * Replaced by each `openFeed`, so a feed is taken down even when its test fails.
 */
let unmount = () => {}
afterEach(() => unmount())

async function openFeed(page: object) {
  const service = fakeService({ 'GET /api/notifications?filter=ALL': page, [NEXT_PAGE]: 500 })
  const pinia = createPinia()
  const router = createRouter({ history: createMemoryHistory(), routes: [{ path: '/:all(.*)', component: slowPage }] })
  const shown = mount(NotificationFeed, { attachTo: document.body, global: { plugins: [pinia, router, testI18n()] } })
  unmount = () => shown.unmount()
  await useNotificationStore(pinia).fetchFirstPage()
  return { service, shown }
}

test('older pages come by themselves, and one that fails is not asked for without end', async () => {
  const { service } = await openFeed({ items: [news], nextCursor: 'older', hasMore: true, unreadCount: 0 })
  await vi.waitFor(() => expect(service.count(NEXT_PAGE)).toBe(1))
  // A feed that asked again after the failure would do so within this time; the count must still
  // be one.
  await new Promise((wait) => setTimeout(wait, 300))
  expect(service.count(NEXT_PAGE)).toBe(1)
})

test('a row says that it has led elsewhere, though being read moved it to another group', async () => {
  const { shown } = await openFeed({ items: [news], nextCursor: null, hasMore: false, unreadCount: 1 })
  await shown.get('li button').trigger('click')
  await vi.waitFor(() => expect(shown.emitted('navigated')).toHaveLength(1))
  // The old date puts a read row under this heading, which shows that the row had moved.
  expect(shown.text()).toContain('Earlier')
})
