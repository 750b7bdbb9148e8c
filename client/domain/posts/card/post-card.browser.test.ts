/*
 * Mounts the post card in a real browser and drives it with presses, keys and waiting, then checks
 * its text, its emitted events and the calls that reach a fake service. Every test goes through
 * `show`, which leaves the way to take the card down in `unmount`. Some tests take a card down and
 * show the same post `p1` again, to see what outlives the card.
 */
import { mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { createMemoryHistory, createRouter } from 'vue-router'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { forgetUser } from '../../../core/session/teardown.ts'
import '../../../style.css'
import { fakeService } from '../../../test/fakes.ts'
import { testI18n } from '../../../test/i18n.ts'
import type { Post } from '../post.ts'
import PostCard from './PostCard.vue'

/**
 * The picture is carried inside its own address, so showing it needs no server.
 */
const PICTURE = 'data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw=='
const later = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))
const picture = { mediaType: 'IMAGE', source: 'UPLOAD', mediaLink: PICTURE } as const

/**
 * Holds the removal of the card shown last. It starts as an empty function, so the clean-up also
 * works when a test fails before it has shown one.
 */
let unmount = () => {}
afterEach(() => {
  unmount()
  forgetUser()
})

/**
 * Gives each card a new pinia, router and fake service, so whatever a second card still knows of
 * the post was kept outside of these. `fields` is spread last and so overrides the defaults, and
 * the signed-in user is `me` while the post belongs to `tamsin`, unless a test passes another
 * author.
 */
function show(fields: Partial<Post> = {}, props: { compact?: boolean } = {}) {
  const service = fakeService({ 'POST /api/posts/p1/views': 204 })
  const pinia = createPinia()
  const session = useAuthenticationStore(pinia)
  session.token = 'token'
  session.currentUser = { userId: 'me', displayName: 'me' }
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/:all(.*)', component: { render: () => null } }],
  })
  const post = {
    postId: 'p1',
    author: { userId: 'tamsin', displayName: 'Tamsin' },
    createdAt: '2026-01-01T00:00:00Z',
    media: [picture],
    commentCount: 0,
    likeCount: 0,
    ...fields,
  }
  // Focus, scrolling and real presses need an element that is in the document, hence `attachTo`.
  const card = mount(PostCard, {
    attachTo: document.body,
    props: { post, ...props },
    global: { plugins: [pinia, router, testI18n()] },
  })
  unmount = () => card.unmount()
  return { card, service }
}

test('only its author is told that a post is held back', () => {
  const held = { status: 'HELD' }
  const { card } = show(held)
  expect(card.text()).not.toContain('Held for review')
  // The first card has to go before the next `show`, which overwrites `unmount` and with it the
  // only way to remove that card.
  unmount()
  const own = show({ ...held, author: { userId: 'me', displayName: 'me' } }).card
  expect([own.text().includes('Held for review'), own.find('img[alt="Post image"]').exists()]).toEqual([true, false])
})

test('one press opens a small card, two like it, and never take a like back', async () => {
  const { card } = show({}, { compact: true })
  const media = page.getByLabelText('Post media')
  await media.click()
  // The exact list matters: one event, with the post's id and 0 for the first slide.
  await vi.waitFor(() => expect(card.emitted('open')).toEqual([['p1', 0]]))
  await media.dblClick()
  // The test plays the parent here: it answers the first `toggleLike` by handing the card a post
  // that is liked.
  await card.setProps({ post: { ...card.props('post'), liked: true } })
  await media.dblClick()
  // One press and two double presses leave one event of each kind: the double presses add no
  // `open`, and the one on the liked post adds no `toggleLike`.
  expect([card.emitted('toggleLike'), card.emitted('open')]).toEqual([[['p1']], [['p1', 0]]])
})

test('at most five pictures show, and the arrow keys step through them', async () => {
  const { card } = show({ media: Array.from({ length: 7 }, () => picture) })
  // The text counts all 7 pictures, while the counter below runs to 5 only.
  expect(card.text()).toContain('posted 7 screenshots')
  card.get<HTMLElement>('[role="region"]').element.focus()
  await userEvent.keyboard('{ArrowRight}')
  await vi.waitFor(() => expect(card.text()).toContain('2 / 5'))
})

test('a picture that is looked at for two seconds counts one view, however often it comes by', async () => {
  const { service } = show()
  await later(1000)
  // After one second, half of the time that `useViewRecording` asks for, nothing may have been
  // sent.
  expect(service.calls).toEqual([])
  await vi.waitFor(() => expect(service.count('POST /api/posts/p1/views')).toBe(1))
  unmount()
  const again = show().service
  // 2500 ms is longer than the 2000 ms after which a view counts, so a second one would have been
  // sent by now. `isViewCounted` in the post's memory holds it back, though the card and its
  // service are new.
  await later(2500)
  expect(again.calls).toEqual([])
})

test('a card that was scrolled away comes back with its slide and the caption that was being written', async () => {
  await page.viewport(1280, 800)
  const own = { author: { userId: 'me', displayName: 'me' }, media: [picture, picture, picture] }
  const { card } = show(own)
  await page.getByLabelText('Next').click()
  await vi.waitFor(() => expect(card.text()).toContain('2 / 3'))
  await page.getByLabelText('More actions').click()
  await page.getByText('Edit caption').click()
  const editor = page.getByLabelText('Edit caption')
  await expect.element(editor).toHaveFocus()
  await userEvent.keyboard('Half a thou')
  // Nothing has been saved at this point: the half-written caption has to survive the removal by
  // itself.
  unmount()

  const { card: back, service } = show(own)
  await expect.element(editor).toHaveValue('Half a thou')
  // The editor comes back open but doesn't take the focus, which stays on the body.
  expect([back.text().includes('2 / 3'), document.activeElement]).toEqual([true, document.body])
  // The track itself must have been scrolled to the slide, not just the counter set.
  expect(back.get('.snap-x').element.scrollLeft).toBeGreaterThan(0)

  // Saved while the card goes once more.
  const post = back.props('post')
  service.answers['PATCH /api/posts/p1'] = { ...post, caption: 'Half a thou' }
  // An event dispatched by hand is handled at once, without waiting, so the card can be removed
  // while the answer to the save is still to come.
  page
    .getByText('Save caption')
    .element()
    .dispatchEvent(new MouseEvent('click', { bubbles: true }))
  unmount()
  // The answer still reaches the post object after its card is gone.
  await vi.waitFor(() => expect(post.caption).toBe('Half a thou'))
  show({ ...own, caption: post.caption ?? '' })
  // The caption now shows once, as text, and no editor opens, so the draft was dropped with the
  // save.
  expect([page.getByText('Half a thou').length, editor.length]).toEqual([1, 0])
})

test('a reaction is chosen by keyboard alone', async () => {
  const { card } = show()
  const like = card.get<HTMLElement>('[aria-label="Like"]').element
  like.focus()
  await userEvent.keyboard('{ArrowUp}{ArrowRight}')
  await vi.waitFor(() => expect(document.activeElement?.getAttribute('aria-label')).toBe('Funny'))
  await userEvent.keyboard('{Escape}')
  // Escape closes the choice and gives the focus back to the button from which it was opened.
  expect(document.activeElement).toBe(like)
  await userEvent.keyboard('{ArrowUp}{ArrowRight}{Enter}')
  // Just one event in the list also proves that the round ended by Escape chose nothing.
  await vi.waitFor(() => expect(card.emitted('react')).toEqual([[{ postId: 'p1', type: 'FUNNY' }]]))
  expect(document.activeElement).toBe(like)
})
