/*
 * Tests the article page and the article editor against a fake service whose answers can be
 * replaced during a test. Pages are mounted with real stores and a router in memory, and
 * flushPromises lets the requests finish before anything is checked. The editor tests follow a
 * draft through loading, merging, saving and being resumed, and look at the requests sent as well
 * as the visible text.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createHead } from '@unhead/vue/client'
import { createPinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { fakeService } from '../../test/fakes.ts'
import { testI18n } from '../../test/i18n.ts'
import ArticleView from './article/ArticleView.vue'
import BlogPostEditPage from './editor/BlogPostEditPage.vue'

/**
 * The status matters: after saving an approved article, the editor goes to its public address
 * instead of "/management".
 */
const post = {
  id: '1',
  slug: 'a',
  title: 'First',
  markdownBody: 'Words',
  renderedHtml: '<p>Words</p>',
  status: 'APPROVED',
  likeCount: 4,
  createdAt: '2026-03-01T10:00:00Z',
  owningUser: { userId: 'u', displayName: 'Ada' },
}

function plugins() {
  // Links by name need these routes, because the router throws on a name that it doesn't know.
  // Other paths, such as "/resources/b", end in the catch-all route below.
  const names = ['blog', 'edit-blog-post', 'home']
  const routes = names.map((name) => ({ path: `/${name}`, name, component: {} }))
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [...routes, { path: '/:rest(.*)*', component: {} }],
  })
  // Each call creates a new store and router, so a session or an address doesn't leak from one
  // mounted page into the next.
  return { global: { plugins: [testI18n(), createPinia(), createHead(), router] }, router }
}
// Without void, the hook would return the spy, and Vitest would call a returned function as
// cleanup.
beforeEach(() => void vi.spyOn(console, 'error').mockImplementation(() => {}))

test('a missing article is told apart from a failed request, which can be repeated', async () => {
  const READ = 'GET /api/blog/posts/slug/a'
  const { answers } = fakeService({ [READ]: 500 })
  const page = mount(ArticleView, { props: { slug: 'a' }, ...plugins() })
  await flushPromises()
  expect(page.text()).not.toContain('not found')
  answers[READ] = post
  await page.get('[role="alert"] button').trigger('click')
  await flushPromises()
  expect(page.get('h1').text()).toBe('First')

  // The same request now says that the article doesn't exist, so a new page must show the other
  // message.
  answers[READ] = 404
  const other = mount(ArticleView, { props: { slug: 'a' }, ...plugins() })
  await flushPromises()
  expect(other.text()).toContain('Article not found')
})

test('an author who signs in on the page can edit the article at once', async () => {
  fakeService({ 'GET /api/blog/posts/slug/a': post, 'GET /api/management': { role: 'media' } })
  const page = mount(ArticleView, { props: { slug: 'a' }, ...plugins() })
  await flushPromises()
  expect(page.text()).not.toContain('Edit Article')
  // Outside a component, this finds the store of the page mounted last. Setting the user makes the
  // role load again, and "media" is one of the roles that may edit.
  useAuthenticationStore().currentUser = { userId: 'u', displayName: 'Ada' }
  await flushPromises()
  expect(page.text()).toContain('Edit Article')
})

test('another article gets its own form, and keeps its cover unless a new one is chosen', async () => {
  const { calls } = fakeService({
    'GET /api/blog/posts/1/edit': 500,
    'GET /api/blog/posts/2/edit': { ...post, id: '2', slug: 'b', title: 'Second' },
    'PATCH /api/blog/posts/2': { ...post, id: '2', slug: 'b', title: 'Third' },
  })
  const { router, ...options } = plugins()
  const page = mount(BlogPostEditPage, { props: { postId: '1' }, ...options })
  // The page changes to article 2 before the failure for article 1 arrives. The first draft has
  // been disposed of by then, so it must neither show an error nor leave the page.
  await page.setProps({ postId: '2' })
  await flushPromises()
  expect(router.currentRoute.value.path, 'the first one failed too late to matter').toBe('/')
  const title = page.get('input[maxlength="200"]')
  expect((title.element as HTMLInputElement).value).toBe('Second')
  await title.setValue(' Third ')
  await page.get('form').trigger('submit')
  await flushPromises()
  // The title has been trimmed, and there is no coverImageFileName, because sending an empty one
  // could replace the stored cover.
  expect(JSON.parse(String(calls.at(-1)?.body))).toEqual({ title: 'Third', markdownBody: 'Words' })
  expect(router.currentRoute.value.path).toBe('/resources/b')
})

test('changes that somebody else has made meanwhile are not overwritten unseen', async () => {
  const [READ, SAVE] = ['GET /api/blog/posts/1/edit', 'PATCH /api/blog/posts/1']
  const { answers, calls, count } = fakeService({ [READ]: post, [SAVE]: post })
  const { router: _, ...options } = plugins()
  const page = mount(BlogPostEditPage, { props: { postId: '1' }, ...options })
  await flushPromises()
  await page.get('input[maxlength="200"]').setValue('Mine')
  // Both texts differ from what the editor loaded, but only the title was also changed here. So
  // the title is a conflict, while the new body can be taken over.
  answers[READ] = { ...post, title: 'Theirs', markdownBody: 'More words' }
  await page.get('form').trigger('submit')
  await flushPromises()
  // The first submit only reads again, merges and warns.
  expect(count(SAVE)).toBe(0)
  expect(page.text()).toContain('Theirs')
  // The version just shown now counts as known, so the second submit finds no further change and
  // saves.
  await page.get('form').trigger('submit')
  await flushPromises()
  expect(JSON.parse(String(calls.at(-1)?.body))).toEqual({ title: 'Mine', markdownBody: 'More words' })
})

async function openEditor() {
  // The router isn't a mount option, so it is taken out before the rest is passed on.
  const { router: _, ...options } = plugins()
  const page = mount(BlogPostEditPage, { props: { postId: '1' }, ...options })
  await flushPromises()
  return { page, title: page.get<HTMLInputElement>('input[maxlength="200"]') }
}

test('an article that was being edited when the machine shut down can be continued', async () => {
  const [READ, SAVE] = ['GET /api/blog/posts/1/edit', 'PATCH /api/blog/posts/1']
  const { answers, count } = fakeService({ [READ]: post, [SAVE]: post })
  const before = await openEditor()
  await before.title.setValue('Mine')
  answers[READ] = { ...post, title: 'Theirs' }
  // The first page stays mounted and unsaved. The new one loads "Theirs" and then puts the kept
  // draft over it.
  const { page, title } = await openEditor()
  expect(title.element.value).toBe('Mine')
  await page.get('form').trigger('submit')
  await flushPromises()
  // The draft also brings back the texts it was based on. Compared with "First", the stored
  // "Theirs" is a change by somebody else, so nothing is sent.
  expect([count(SAVE), page.text()]).toEqual([0, expect.stringContaining('Theirs')])
})
