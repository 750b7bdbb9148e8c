import { mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { h, ref } from 'vue'
import { fakeService } from '../../test/fakes.ts'
import { testI18n } from '../../test/i18n.ts'
import CommentPanel from './CommentPanel.vue'
import '../../style.css'

test('the first comment stays in sight while what stands above it grows', async () => {
  const author = { userId: 'a', displayName: 'Ada' }
  const comment = {
    commentId: 'c1',
    author,
    body: 'First!',
    createdAt: '2026-05-01T12:00:00Z',
    likeCount: 0,
    replyCount: 0,
  }
  fakeService({
    'GET /api/posts/p1/comments?page=0&size=20': { content: [comment], page: { number: 0, totalPages: 1 } },
  })
  const height = ref(50)
  const shown = mount(
    () =>
      h('div', { style: 'display: flex; height: 400px' }, [
        h(
          CommentPanel,
          { postId: 'p1', fill: true, startAtFirst: true },
          { lead: () => h('div', { style: `height: ${height.value}px` }) },
        ),
      ]),
    {
      attachTo: document.body,
      global: { plugins: [createPinia(), testI18n()], stubs: { CommentComposer: true, RouterLink: true } },
    },
  )
  const first = page.getByText('First!')
  await expect.element(first).toBeInViewport()
  height.value = 2000
  await expect.element(first).toBeInViewport()
  const { top, bottom } = first.element().getBoundingClientRect()
  expect([top >= 0, bottom <= 400]).toEqual([true, true])
  shown.unmount()
})
