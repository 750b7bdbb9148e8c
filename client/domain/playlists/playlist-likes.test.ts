/*
 * Toggles a playlist's like once against a fake service and compares what shows while the request
 * is out with what shows after the answer. The rows vary the state before, the status and whether
 * the change shows at once.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { toastBus } from '../../core/toast/toast-bus.ts'
import { fakeService } from '../../test/fakes.ts'
import { inSetup } from '../../test/in-setup.ts'
import type { Playlist } from './playlist.ts'
import { usePlaylistLike } from './use-playlist-likes.ts'

const LIKE = 'POST /api/playlists/p1/like'
const UNLIKE = 'DELETE /api/playlists/p1/like'
const likes = (likedByCurrentUser: boolean, likeCount: number) => ({ likedByCurrentUser, likeCount })

beforeEach(() => {
  setActivePinia(createPinia())
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

// The fourth row takes back a like from a count of 0, which must stay at 0 and not become -1.
test.each([
  ['liked once it is taken', likes(false, 4), 200, {}, likes(false, 4), likes(true, 5), ''],
  ['liked at once', likes(false, 4), 200, { atOnce: true }, likes(true, 5), likes(true, 5), ''],
  ['put back when refused', likes(false, 4), 500, { atOnce: true }, likes(true, 5), likes(false, 4), undefined],
  ['never liked by fewer than none', likes(true, 0), 200, {}, likes(true, 0), likes(false, 0), ''],
  ['liked too often', likes(false, 4), 429, {}, likes(false, 4), likes(false, 4), 'Too many requests'],
])('a playlist is %s', async (_case, before, status, options, meanwhile, after, words) => {
  const service = fakeService({ [LIKE]: status, [UNLIKE]: status })
  const said: string[] = []
  const { off } = toastBus.add.on(({ detail = '' }) => void said.push(detail))
  const session = useAuthenticationStore()
  session.token = 'token'
  session.currentUser = { userId: 'me', displayName: 'me' }
  const show = () => inSetup(() => usePlaylistLike(() => ({ playlistId: 'p1', ...before }) as Playlist))
  // Two users of the same playlist: the second has to follow what is toggled through the first.
  const [like, copy] = [show(), show()]
  // Not awaited yet, so the next line sees the state while the request is still out.
  const done = like.toggle(options)
  expect([like.likes.value, await like.toggle(options)]).toEqual([meanwhile, false]) // one at a time
  // The list is evaluated from left to right, so both states are read after the answer.
  expect([await done, like.likes.value, copy.likes.value]).toEqual([status === 200, after, after])
  expect(service.calls.length).toBe(1)
  expect(said.join()).toContain(words ?? '')
  off()
})
