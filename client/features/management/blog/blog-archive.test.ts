/*
 * Mounts the section for reviewing articles with a fake service, selects every article and
 * archives the selection. One article is published and one is pending, so the request shows
 * whether the pending one was left out. The router, the store and the texts are real, and only the
 * service's answers are made up.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { expect, test } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { fakeService } from '../../../test/fakes.ts'
import { testI18n } from '../../../test/i18n.ts'
import ManagementBlogReview from './ManagementBlogReview.vue'

/**
 * The title equals the id, which keeps the articles easy to tell apart.
 */
const post = (id: string, status: string) => ({
  id,
  status,
  title: id,
  likeCount: 0,
  owningUser: { userId: '1', displayName: 'Ada' },
})

test('of the selected articles, only published ones can be archived', async () => {
  const all = { content: [post('out', 'APPROVED'), post('waiting', 'PENDING')], page: { totalElements: 2 } }
  // The keys contain the full query, so a changed page size or order needs a change here, too.
  // `%2C` is the encoded comma of `createdAt,desc`. The pending list is empty, so both articles
  // come from the list of all articles.
  const { calls } = fakeService({
    'GET /api/blog/posts?page=0&size=10&status=PENDING&sort=createdAt%2Cdesc': { content: [] },
    'GET /api/blog/posts?page=0&size=10&sort=createdAt%2Cdesc': all,
    'PATCH /api/blog/posts/archive': { updatedIds: ['out'], skippedIds: [] },
  })
  // Vue Router throws when it has to resolve a name that it doesn't know, so the names used by the
  // section need routes, though nothing is shown there.
  const routes = ['create-blog-post', 'edit-blog-post'].map((name) => ({ path: `/${name}`, name, component: {} }))
  const router = createRouter({ history: createMemoryHistory(), routes })
  const section = mount(ManagementBlogReview, {
    global: { plugins: [testI18n(), createPinia(), router] },
    attachTo: document.body,
  })
  // The checkboxes don't exist until the lists have loaded.
  await flushPromises()
  for (const box of section.findAll('[role="checkbox"][aria-label^="Select post"]')) await box.trigger('click')

  const button = (name: string) => section.findAll('button').find((each) => each.text() === name)
  // Neither article is archived, so there is nothing to restore. A missing button would fail here
  // as well, since its attribute would be undefined.
  expect(button('Unarchive')?.attributes('disabled')).toBeDefined()
  await button('Archive')?.trigger('click')
  await flushPromises()
  const sent = calls.find(({ name }) => name.startsWith('PATCH'))
  // If no request was sent, this parses the text "undefined" and throws, so the test can't pass by
  // accident.
  expect(JSON.parse(String(sent?.body))).toEqual({ postIds: ['out'], archived: true })
})
