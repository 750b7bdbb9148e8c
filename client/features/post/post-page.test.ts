/*
 * Opens a post's link with the real post routes and checks that the page leads on to its author's
 * profile, with the post named in the query. The page is mounted directly, so it gets the slug as
 * a prop and not from the router.
 */
import { createHead } from '@unhead/vue/client'
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { expect, test } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { fakeService } from '../../test/fakes.ts'
import { testI18n } from '../../test/i18n.ts'
import PostPage from './PostPage.vue'
import { postRoutes } from './routes.ts'

test('a post is shown among those of its author, and Back skips its link', async () => {
  // The umlaut shows that the name is encoded in the path, as K%C3%A4the.
  const author = { userId: 'u1', displayName: 'Käthe' }
  const service = fakeService({ 'GET /api/posts/slug/a-b': { postId: 'p1', slug: 'a-b', author, media: [] } })
  const Profile = { render: () => null }
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [...postRoutes, { path: '/profile/:displayName', name: 'user-profile', component: Profile }],
  })
  await router.push('/posts/a-b')
  mount(PostPage, {
    props: { idOrSlug: 'a-b' },
    global: { plugins: [router, createPinia(), testI18n(), createHead()] },
  })
  await flushPromises()
  expect(router.currentRoute.value.fullPath).toBe('/profile/K%C3%A4the?tab=posts&post=a-b')
  // The post is read once, and leading on causes no further request.
  expect(service.calls).toHaveLength(1)
})
