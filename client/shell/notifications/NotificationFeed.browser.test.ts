/*
 * Mounts the feed in a real browser on a service whose first page works and whose second fails. It
 * guards against a loop in which the failed page is asked for again and again because the end of
 * the list is still in view.
 */
import { mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { fakeService } from '../../test/fakes.ts'
import { testI18n } from '../../test/i18n.ts'
import NotificationFeed from './NotificationFeed.vue'
import { useNotificationStore } from './notification-store.ts'

const NEXT_PAGE = 'GET /api/notifications?cursor=older&filter=ALL'
const news = { id: 'n1', type: 'NEWS_DIGEST', title: 'News', body: '', metadata: {}, createdAt: '2026-01-01' }

test('older pages come by themselves, and one that fails is not asked for without end', async () => {
  const page = { items: [news], nextCursor: 'older', hasMore: true, unreadCount: 0 }
  // The first page promises more by hasMore and nextCursor; the 500 makes the following one fail.
  const service = fakeService({ 'GET /api/notifications?filter=ALL': page, [NEXT_PAGE]: 500 })
  const pinia = createPinia()
  const router = createRouter({ history: createMemoryHistory(), routes: [{ path: '/', component: {} }] })
  const shown = mount(NotificationFeed, {
    attachTo: document.body,
    global: { plugins: [pinia, router, testI18n()] },
  })
  await useNotificationStore(pinia).fetchFirstPage()
  await vi.waitFor(() => expect(service.count(NEXT_PAGE)).toBe(1))
  // Time enough for a repeated request to show up in the count.
  await new Promise((wait) => setTimeout(wait, 300))
  expect(service.count(NEXT_PAGE)).toBe(1)
  shown.unmount()
})
