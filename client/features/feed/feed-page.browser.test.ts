/*
 * Mounts the whole feed page with the real styles and scrolls the window to see when the second
 * page is requested. It needs a browser with a layout, because the distance to the end depends on
 * the real heights of the rows. The fake service counts the requests.
 */
import { mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { fakeService } from '../../test/fakes.ts'
import { testI18n } from '../../test/i18n.ts'
import FeedPage from './FeedPage.vue'
import '../../style.css'

const HOME = 'GET /api/feed?limit=24&tab=FOR_YOU'
const post = (postId: string) => ({
  itemType: 'CONNECTION_POST',
  itemId: postId,
  post: { postId, author: { userId: postId, displayName: postId }, createdAt: '', media: [], likeCount: 3 },
})

test('the second page of the feed waits until the player comes near the end of the first', async () => {
  // 24 items fill the page that `limit=24` asks for.
  const items = Array.from({ length: 24 }, (_, index) => post(`p${index}`))
  const service = fakeService({ [HOME]: { items, nextCursor: 'next' } })
  const pinia = createPinia()
  const session = useAuthenticationStore(pinia)
  Object.assign(session, { token: 'token', currentUser: { userId: 'me', displayName: 'me' } })
  // Replaced so that the session set by hand above stays as it is.
  vi.spyOn(session, 'initializeAuth').mockResolvedValue(true)
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/:any(.*)*', component: { render: () => null } }],
  })
  const shown = mount(FeedPage, { attachTo: document.body, global: { plugins: [pinia, router, testI18n()] } })
  await expect.poll(() => document.querySelectorAll('[data-row]').length).toBeGreaterThan(0)
  window.scrollTo(0, 100)
  // The callback of the second frame runs after the first was drawn. Without this wait, the count
  // below could be zero just because the page hadn't yet reacted to the scrolling.
  await new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn)))
  expect(service.count(`${HOME}&cursor=next`)).toBe(0)

  window.scrollTo(0, document.documentElement.scrollHeight)
  await expect.poll(() => service.count(`${HOME}&cursor=next`)).toBe(1)
  shown.unmount()
})
