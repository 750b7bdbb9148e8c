/*
 * Removes a post while its tile has the focus and checks that the focus moves to the tile that
 * takes its place, instead of being lost with the removed element.
 */
import { mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { expect, test } from 'vitest'
import { h, nextTick, reactive, shallowRef } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import type { Post } from '../../domain/posts/post.ts'
import { testI18n } from '../../test/i18n.ts'
import type { Bento } from './bento.ts'
import ExploreBento from './ExploreBento.vue'

const postNamed = (title: string) =>
  ({ postId: title, title, author: { userId: 'u', displayName: 'Tamsin' }, media: [] }) as unknown as Post
const focused = () => document.activeElement?.getAttribute('aria-label')

test('when the focused tile is hidden, the one in its place gets the focus', async () => {
  // The list is reactive, so that the splice below reaches the mounted grid without new props
  // being set by hand.
  const posts = reactive(['first', 'second', 'third', 'fourth'].map(postNamed))
  const routes = [{ path: '/:path(.*)', component: { template: '' } }]
  const router = createRouter({ history: createMemoryHistory(), routes })
  const layout = shallowRef<Bento>()
  // Hands the emitted layout back as a prop, so the grid can continue from its previous
  // arrangement.
  const keep = (next?: Bento) => (layout.value = next)
  const page = () =>
    h(ExploreBento, { posts, columns: 3, isComplete: true, layout: layout.value, 'onUpdate:layout': keep })
  // Elements can only take the focus while they are in the document.
  const grid = mount(page, { attachTo: document.body, global: { plugins: [createPinia(), router, testI18n()] } })
  await nextTick()
  grid.findAll('a')[1]?.element.focus()
  expect(focused()).toBe('second · Tamsin')
  posts.splice(1, 1)
  await nextTick()
  expect(focused()).toBe('third · Tamsin')
})
