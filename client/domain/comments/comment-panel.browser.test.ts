/*
 * Checks in a real browser what depends on layout and focus: that the start of the comments stays
 * in sight while the content above grows, and that the keyboard focus lands in a useful place
 * after a comment is deleted.
 */
import { mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h, ref } from 'vue'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { fakeService } from '../../test/fakes.ts'
import { testI18n } from '../../test/i18n.ts'
import CommentPanel from './CommentPanel.vue'
import '../../style.css'

const comment = {
  commentId: 'c1',
  author: { userId: 'a', displayName: 'Ada' },
  body: 'First!',
  createdAt: '2026-05-01T12:00:00Z',
  likeCount: 0,
  replyCount: 0,
}

test.each([
  ['the first comment', [comment], 'First!'],
  ['that there is none', [], 'No comments yet'],
])('%s stays in sight while what stands above it grows', async (_, content, text) => {
  fakeService({
    'GET /api/posts/p1/comments?page=0&size=20': { content, page: { number: 0, totalPages: 1 } },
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
  const first = page.getByText(text)
  await expect.element(first).toBeInViewport()
  // The lead grows from 50 to 2000 pixels inside a box 400 high, so without scrolling along, the
  // comment would end up far below the visible part.
  height.value = 2000
  await expect.element(first).toBeInViewport()
  const { top, bottom } = first.element().getBoundingClientRect()
  // Being in the viewport is fulfilled by a part of the element already. Here its full height has
  // to lie between 0 and 400.
  expect([top >= 0, bottom <= 400]).toEqual([true, true])
  shown.unmount()
})

/**
 * The text of the comment that holds the focus, or the focused element's tag name outside of
 * comments.
 */
const focused = () => document.activeElement?.closest('[data-comment]')?.textContent ?? document.activeElement?.tagName

/**
 * Needs the focus on a comment's menu button, as the first Enter opens that menu. It returns once
 * the confirm button has left the page.
 */
async function deleteByKey() {
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('menuitem', { name: 'Delete' })).toHaveFocus()
  await userEvent.keyboard('{Enter}')
  const confirm = page.getByRole('dialog').getByRole('button', { name: 'Delete' })
  await expect.element(confirm).toBeVisible()
  ;(confirm.element() as HTMLElement).focus()
  await userEvent.keyboard('{Enter}')
  await expect.element(confirm).not.toBeInTheDocument()
}

test('whoever deletes comments by key goes on from the next one, and after the last one from the field', async () => {
  await page.viewport(1280, 800)
  const content = ['c1', 'c2'].map((commentId) => ({ ...comment, commentId, body: commentId }))
  fakeService({
    'GET /api/posts/p1/comments?page=0&size=20': { content, page: { number: 0, totalPages: 1 } },
    'DELETE /api/posts/p1/comments/c1': 204,
    'DELETE /api/posts/p1/comments/c2': 204,
  })
  const pinia = createPinia()
  // The signed-in player is the author of both comments, whose menus have to offer Delete.
  Object.assign(useAuthenticationStore(pinia), { token: 'token', currentUser: comment.author })
  // The composer isn't stubbed here, unlike in the test above: its text field has to take the
  // focus in the end.
  const shown = mount(CommentPanel, {
    props: { postId: 'p1' },
    attachTo: document.body,
    global: { plugins: [pinia, testI18n()], stubs: { RouterLink: true } },
  })
  const menus = page.getByRole('button', { name: 'More actions' })
  await expect.element(menus.first()).toBeVisible()
  ;(menus.first().element() as HTMLElement).focus()

  await deleteByKey()
  // Polled, as the focus may move only after the dialog has gone. The next deletion starts from
  // wherever it landed, without focusing a button first.
  await expect.poll(focused).toContain('c2')
  await deleteByKey()
  await expect.poll(focused).toBe('TEXTAREA')
  // The panel is attached to document.body and would otherwise stay on the page.
  shown.unmount()
})
