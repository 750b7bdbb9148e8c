/*
 * Runs `usePostPage` without a component, against a fake service whose answers can change during a
 * test. Covered are both ways to look up a post, the states after a failure, answers that arrive
 * in the wrong order, and a new read after signing in.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import type { CurrentUser } from '../../core/session/account.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { fakeService } from '../../test/fakes.ts'
import { usePostPage } from './use-post-page.ts'

const ID = '0c9f2a54-7d0e-4f5b-9a59-1f6f0f0b6a11'

beforeEach(() => setActivePinia(createPinia()))

/**
 * The scope stands in for a component's setup and owns the watcher. By default `leadOn` returns
 * false, so the post stays on this page. Changing `idOrSlug` acts like following another link.
 */
function open(address: string, leadOn = () => false) {
  const idOrSlug = ref(address)
  const page = effectScope().run(() => usePostPage(() => idOrSlug.value, leadOn))
  if (!page) throw new Error('no page')
  return { idOrSlug, ...page }
}

test.each([
  [ID, `GET /api/posts/${ID}`],
  ['orrun-at-one-hit', 'GET /api/posts/slug/orrun-at-one-hit'],
])('finds a post by %s', async (address, call) => {
  // Only the expected request has an answer here, so the address must lead to the right lookup.
  fakeService({ [call]: { postId: 'p1' } })
  const { post, state } = open(address)
  await vi.waitFor(() => expect(state.value).toBe('ok'))
  expect(post.value?.postId).toBe('p1')
})

test('tells a post that is gone from a service that fails, and can try again', async () => {
  const { answers } = fakeService({ 'GET /api/posts/slug/a': 500 })
  const { state, reload } = open('a')
  await vi.waitFor(() => expect(state.value).toBe('error'))
  answers['GET /api/posts/slug/a'] = 404
  await reload()
  expect(state.value).toBe('not-found')
})

test('a late answer never replaces the post that was asked for after it', async () => {
  fakeService({ 'GET /api/posts/slug/a': { postId: 'a' }, 'GET /api/posts/slug/b': { postId: 'b' } })
  // Kept before stubbing, because the stub passes requests on to the fake service.
  const { fetch } = globalThis
  vi.stubGlobal('fetch', async (url: string, request: RequestInit) => {
    // The answer for 'a' is held back 50 ms while 'b' is answered at once. The wait of 80 ms below
    // outlasts it, so the late answer has had its chance to replace 'b'.
    if (url.endsWith('/a')) await new Promise((late) => setTimeout(late, 50))
    return fetch(url, request)
  })
  const { post, idOrSlug } = open('a')
  idOrSlug.value = 'b'
  await vi.waitFor(() => expect(post.value?.postId).toBe('b'))
  await new Promise((later) => setTimeout(later, 80))
  expect(post.value?.postId).toBe('b')
})

test('is read anew for whoever signs in on it', async () => {
  const { answers } = fakeService({ 'GET /api/posts/slug/a': { postId: 'a', liked: false } })
  const { post } = open('a')
  await vi.waitFor(() => expect(post.value?.liked).toBe(false))
  answers['GET /api/posts/slug/a'] = { postId: 'a', liked: true }
  useAuthenticationStore().currentUser = { userId: 'u1' } as CurrentUser
  await vi.waitFor(() => expect(post.value?.liked).toBe(true))
})
