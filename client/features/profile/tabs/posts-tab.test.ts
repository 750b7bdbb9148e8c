/*
 * Mounts the posts tab with an in-memory router and a faked service, then opens a post by its
 * address, moves between its neighbours and closes it. After each step, the address and the
 * viewer's target must name the same post.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import KestovaPostView from '../../../domain/posts/viewer/KestovaPostView.vue'
import { fakeService } from '../../../test/fakes.ts'
import { testI18n } from '../../../test/i18n.ts'
import PostsTab from './PostsTab.vue'

test('the address names the post that is shown, until it is closed', async () => {
  const author = { userId: 'u1', displayName: 'Tamsin' }
  const fields = { author, media: [], createdAt: '2026-01-01', commentCount: 0, likeCount: 0, repostCount: 0 }
  // The third post has no slug, so its address has to fall back to the id: `post=p3`, while the
  // second one gives `post=second-try`.
  const post = (postId: string, slug?: string) => ({ ...fields, postId, slug })
  const content = [post('p1', 'first-try'), post('p2', 'second-try'), post('p3')]
  fakeService({ 'GET /api/posts/by-user/u1?page=0&size=12': { content, page: { number: 0, totalPages: 1 } } })
  const component = { render: () => null }
  const router = createRouter({ history: createMemoryHistory(), routes: [{ path: '/', component }] })
  await router.push('/?tab=posts')
  const tab = mount(PostsTab, {
    props: { profile: author },
    global: { plugins: [createPinia(), router, testI18n()] },
  })
  await flushPromises()
  await router.push('/?tab=posts&post=p1')
  // The viewer doesn't appear in the same tick. `getComponent` throws until it exists, and
  // `waitFor` repeats the call until it succeeds.
  const viewer = await vi.waitFor(() => tab.getComponent(KestovaPostView))
  const state = () => [router.currentRoute.value.fullPath, viewer.props('target')]
  expect(state()).toMatchObject(['/?tab=posts&post=p1', { post: { postId: 'p1' } }])

  for (const [postId, name] of [
    ['p2', 'second-try'],
    ['p3', 'p3'],
    ['p1', 'first-try'],
  ]) {
    const next = viewer.props('siblings')?.find((each) => each.postId === postId)
    viewer.vm.$emit('navigate', next!)
    await flushPromises()
    expect(state()).toMatchObject([`/?tab=posts&post=${name}`, { post: { postId } }])
  }
  // Closing may only remove `post` from the query; the chosen tab has to stay.
  viewer.vm.$emit('close')
  await flushPromises()
  expect(router.currentRoute.value.fullPath).toBe('/?tab=posts')
})
