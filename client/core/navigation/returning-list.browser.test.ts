/*
 * Mounts a small list under the real router and follows one entry there and back. Entries are 100
 * pixels high, so reaching the eighteenth needs scrolling, and each name carries the number of
 * likes, which tells kept items from freshly read ones.
 */
import { mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { defineComponent, h } from 'vue'
import { RouterLink, RouterView } from 'vue-router'
import { fakeService } from '../../test/fakes.ts'
import { createPageReturn } from './page-return.ts'
import { type ListSnapshot, useReturningList } from './returning-list.ts'
import { createAppRouter } from './router.ts'

/**
 * Replaced once a page is mounted, so that the cleanup also runs when an expectation fails
 * halfway.
 */
let unmount = () => {}
afterEach(() => unmount())

test('Back from an entry finds the list at its place, also while it is read anew', async () => {
  fakeService({ 'GET /api/config/features': {}, 'GET /api/users/authorized': 401 })
  const place = createPageReturn<ListSnapshot>()
  let likes = 1
  const read = vi.fn<(number: number, size: number) => Promise<{ status: 'ok'; data: { content: string[] } }>>(
    async (_number, size) => ({
      status: 'ok',
      data: { content: Array.from({ length: size }, (_, index) => `Article ${index + 1}, liked ${likes}`) },
    }),
  )
  const List = defineComponent(() => {
    const list = useReturningList<string>(place, { read })
    return () =>
      list.items.map((name) => h(RouterLink, { to: '/one', style: 'display: block; height: 100px' }, () => name))
  })
  const meta = { access: 'anyone' } as const
  const router = createAppRouter([
    { path: '/list', component: List, meta: { ...meta, restoredScroll: place.restoredScroll } },
    { path: '/one', component: { render: () => h('h1', 'One') }, meta },
  ])
  const shown = mount(RouterView, { attachTo: document.body, global: { plugins: [createPinia(), router] } })
  unmount = () => shown.unmount()
  await router.push('/list')
  await page.getByRole('link', { name: 'Article 18' }).click()
  await expect.element(page.getByRole('heading', { name: 'One' })).toBeVisible()

  likes = 2
  // Holds back the second reading until `answer` is called. In between, only the kept list can
  // show "liked 1" at the old place.
  let answer: (() => void) | undefined
  const late = new Promise<void>((resolve) => (answer = resolve))
  // Must be fetched before the mock is replaced, or the new implementation would call itself.
  const answerNow = read.getMockImplementation()!
  read.mockImplementation((...asked) => late.then(() => answerNow(...asked)))
  history.back()
  await expect.element(page.getByRole('link', { name: 'Article 18, liked 1' })).toBeInViewport()
  answer?.()
  await expect.element(page.getByRole('link', { name: 'Article 18, liked 2' })).toBeInViewport()

  // A push has no saved position, so the scroll behavior doesn't ask for `restoredScroll` and the
  // list starts at its top.
  await router.push('/one')
  await router.push('/list')
  await vi.waitFor(() => expect(window.scrollY).toBe(0))
})
