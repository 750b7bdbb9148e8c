/*
 * Runs the playlist and count composables against faked answers, with the player "me" signed in to
 * a new store for each test. The reads start inside inSetup, so the tests wait for the data or
 * status before they act on the lists.
 */
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { fakeService } from '../../../test/fakes.ts'
import { inSetup } from '../../../test/in-setup.ts'
import { useContentCounts } from './use-content-counts.ts'
import { useOwnPlaylists } from './use-own-playlists.ts'

/**
 * The page size, order and player are part of the key, so a change to the request must be made
 * here too.
 */
const OWN = (page: number) => `GET /api/playlists?page=${page}&size=50&sort=updatedAt%2Cdesc&userFilter.equals=me`
const LIKED = 'GET /api/playlists/liked?page=0&size=50'

/**
 * A higher number means an earlier date: p0 is day 100 of 2026, which is 10 April, and p1 the day
 * before. The pages are thus newest first, as requested.
 */
const playlist = (number: number, more: object = {}) => ({
  playlistId: `p${number}`,
  title: `List ${number}`,
  private: false,
  updatedAt: new Date(2026, 0, 100 - number).toISOString(),
  items: [],
  user: { userId: 'me', displayName: 'me' },
  ...more,
})
const some = (first: number, count: number) => Array.from({ length: count }, (_, index) => playlist(first + index))

beforeEach(() => {
  setActivePinia(createPinia())
  vi.spyOn(console, 'error').mockImplementation(() => {})
  Object.assign(useAuthenticationStore(), { token: 'token', currentUser: { userId: 'me', displayName: 'me' } })
})

test("all own playlists are listed, even if the liked ones can't be loaded", async () => {
  // A playlist that was changed while the pages were loaded is on both pages.
  fakeService({ [OWN(0)]: some(0, 50), [OWN(1)]: some(49, 5), [LIKED]: 500 })
  const { own, liked, search, sort, shownOwn } = inSetup(useOwnPlaylists)
  // The pages hold 50 and 5 playlists, and p49 is on both, which leaves 54. The failed liked list
  // must not affect them.
  await vi.waitFor(() => expect([own.data?.length, liked.status]).toEqual([54, 'error']))
  search.value = ' LIST 5'
  sort.value = 'name'
  // The words are matched separately: "List 15" contains "list" and "5", but not "list 5". The
  // numbers are sorted by value, so p5 comes before p15.
  expect(shownOwn.value.map(({ playlistId }) => playlistId).join(' ')).toBe('p5 p15 p25 p35 p45 p50 p51 p52 p53')
})

test('a playlist can be made private, and one that is no longer liked leaves the list', async () => {
  // The title read just before the change differs from the listed "List 0", which shows which of
  // the two is sent.
  const service = fakeService({
    [OWN(0)]: some(0, 1),
    [LIKED]: some(7, 2),
    'GET /api/playlists/p0': playlist(0, { title: 'Renamed elsewhere' }),
    'PATCH /api/playlists/p0': playlist(0, { private: true, updatedAt: '2026-05-01' }),
    'DELETE /api/playlists/p7/like': 204,
  })
  const { own, liked, togglePrivate, unlike } = inSetup(useOwnPlaylists)
  await vi.waitFor(() => expect([own.status, liked.status]).toEqual(['ok', 'ok']))
  const [first] = own.data ?? []
  const [unwanted] = liked.data ?? []
  // Also tells the type checker that both playlists exist.
  if (!first || !unwanted) throw new Error('nothing is listed')
  await togglePrivate(first)
  await unlike(unwanted)
  expect(own.data).toMatchObject([{ private: true, updatedAt: '2026-05-01' }])
  // The body has the title from the latest read, not the one in the list.
  expect(service.calls.find(({ name }) => name.startsWith('PATCH'))?.body).toBe(
    '{"title":"Renamed elsewhere","isPrivate":true}',
  )
  expect(liked.data?.map(({ playlistId }) => playlistId)).toEqual(['p8'])
})

test('counts that arrive after another player has signed in are ignored', async () => {
  fakeService({})
  // Collects the pending requests, so that the test decides when and in which order they are
  // answered.
  const answers: (() => void)[] = []
  vi.stubGlobal('fetch', (url: string) => {
    return new Promise((resolve) => answers.push(() => resolve(Response.json(url.includes('you') ? 5 : 3))))
  })
  const { playlists, reviews } = inSetup(useContentCounts)
  useAuthenticationStore().currentUser = { userId: 'you', displayName: 'you' }
  // Lets the second player's requests start before anything is answered.
  await flushPromises()
  // In reverse, the counts of "you" arrive first and those of "me" last. The late 3s must not
  // replace the 5s. Two counts for each of two players make the 4 requests.
  for (const answer of answers.toReversed()) answer()
  await flushPromises()
  expect([answers.length, playlists.value, reviews.value]).toEqual([4, 5, 5])
})
