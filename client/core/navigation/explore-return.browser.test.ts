/*
 * Runs a small paged list behind the client's router and checks that going back restores it from
 * `exploreReturn`. On leaving, the page stashes its list; on return, its setup takes that snapshot
 * instead of loading. The test goes back twice, the second time in a narrower window.
 */
import { mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { defineComponent, h } from 'vue'
import { onBeforeRouteLeave, RouterLink, RouterView } from 'vue-router'
import { fakeService } from '../../test/fakes.ts'
import type { Page, ReadResult } from '../service/page.ts'
import { createPagedList, type KeptList } from '../service/paged-list.ts'
import { exploreReturn } from './explore-return.ts'
import { createAppRouter } from './router.ts'

let unmount = () => {}
afterEach(() => unmount())

const VIEW = 'posts'
/**
 * Pages count from 0: page 1 with size 20 gives Clip 21 to Clip 40.
 */
const read = vi.fn<(number: number, size: number) => Promise<ReadResult<Page<string>>>>(async (number, size) => ({
  status: 'ok',
  data: {
    content: Array.from({ length: size }, (_, index) => `Clip ${number * size + index + 1}`),
    page: { number, totalPages: 5 },
  },
}))

const Explore = defineComponent(() => {
  const kept = exploreReturn.take(undefined, VIEW)?.list as KeptList<string> | undefined
  const list = createPagedList({ read, idOf: (item) => item, kept })
  // Loads only without a snapshot, or the return would call `read` again.
  if (!kept) void list.reload()
  onBeforeRouteLeave((next) => {
    const left = list.keep()
    // `next` is the route being entered. Its `fullPath` is later matched against the `href` of
    // links inside `main` to find the opened tile.
    if (left) exploreReturn.stash({ list: left, loadedTab: VIEW, userId: undefined, view: VIEW }, next)
  })
  return () => [
    h(
      'main',
      list.items.map((item) =>
        h(
          RouterLink,
          { to: `/clip/${item.slice(5)}`, style: 'display: inline-block; width: 200px; height: 100px' },
          () => item,
        ),
      ),
    ),
    h('button', { onClick: list.loadMore }, 'More'),
  ]
})

test('Back brings the same tiles at the same place, without asking for them again', async () => {
  fakeService({ 'GET /api/config/features': {}, 'GET /api/users/authorized': 401 })
  const pinia = createPinia()
  const router = createAppRouter([
    {
      path: '/explore',
      component: Explore,
      meta: { access: 'anyone', restoredScroll: exploreReturn.restoredScroll },
    },
    { path: '/clip/:number', component: { render: () => h('h1', 'The clip') }, meta: { access: 'anyone' } },
  ])
  const shown = mount(RouterView, { attachTo: document.body, global: { plugins: [pinia, router] } })
  unmount = () => shown.unmount()
  await router.push('/explore')
  await page.getByRole('button', { name: 'More' }).click()
  await page.getByRole('link', { name: 'Clip 33' }).click()
  await expect.element(page.getByRole('heading', { name: 'The clip' })).toBeVisible()
  expect(window.scrollY).toBe(0)

  // Forgets the first visit's calls, so that only reads caused by the return count.
  read.mockClear()
  history.back()
  await expect.element(page.getByRole('link', { name: 'Clip 33' })).toBeInViewport()
  expect(page.getByRole('link').elements()).toHaveLength(40)
  expect(read).not.toHaveBeenCalled()

  history.forward()
  await expect.element(page.getByRole('heading', { name: 'The clip' })).toBeVisible()
  // Resized only after the clip shows, so the snapshot holds the old width. At 250 px, one 200 px
  // tile fits per row: Clip 33 moves to about 32 × 100 = 3200 px and is found by its link.
  await page.viewport(250, 600)
  history.back()
  await expect.element(page.getByRole('link', { name: 'Clip 33' })).toBeInViewport()
})
