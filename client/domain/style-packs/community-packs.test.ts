/*
 * Runs the community templates against a faked service and a faked bridge. The tests hold down
 * what is easily broken by a change of order: which key a repeated request carries, what a sync
 * does when the player or the library changes under it, and when a template is imported. Each
 * starts signed in as ada, with empty storage and a new store.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { forgetUser } from '../../core/session/teardown.ts'
import { fakeBridge, fakeService } from '../../test/fakes.ts'
import {
  bringOwnPack,
  ownPacksByLocalId,
  type PackDetail,
  stylePackApi,
  syncCommunityPacks,
} from './community-packs.ts'

function signIn(userId: string) {
  const session = useAuthenticationStore()
  session.token = userId
  session.currentUser = { userId, displayName: userId }
}

/**
 * Without a draft definition the sync hands the template over as published, not as a fork.
 */
const libraryOf = (sourcePackId: string) => ({
  own: [{ packId: sourcePackId, sourcePackId, draftDefinition: null }],
  saved: [],
})

beforeEach(() => {
  localStorage.clear()
  setActivePinia(createPinia())
  signIn('ada')
})

test('every try for a copy brings the same key until there is an answer', async () => {
  const keys: (string | null)[] = []
  // The fake reads this anew at each request, so changing it later changes the next answer.
  let status: number | object = 504
  fakeService({
    'POST /api/style-packs/a/fork'(request) {
      keys.push(new Headers(request.headers).get('idempotency-key'))
      return status
    },
  })
  await stylePackApi.fork('a') // asks once more by itself
  status = { packId: 'b' }
  await stylePackApi.fork('a')
  await stylePackApi.fork('a')
  // Two requests come from the first call, one from the second, which succeeds and so ends the
  // attempt; the fourth has to bring a new key.
  const [first, , , next] = keys
  expect(keys).toEqual([first, first, first, next])
  expect(next).not.toBe(first)
})

test('the templates of a player who has left do not come to the next one', async () => {
  // On this computer it goes by another id than on the service.
  const syncCommunity = vi.fn<() => Promise<object>>(async () => ({ ok: true, localIds: { 'of-bo': 'here' } }))
  fakeBridge({ stylePacks: { syncCommunity } })
  const { answers } = fakeService({ 'GET /api/style-packs/library': libraryOf('of-ada') })
  // Not awaited, so that the player changes while this sync is still under way.
  const late = syncCommunityPacks()
  useAuthenticationStore().token = ''
  forgetUser()
  signIn('bo')
  answers['GET /api/style-packs/library'] = libraryOf('of-bo')
  expect(await Promise.all([late, syncCommunityPacks()])).toEqual([false, true])
  // The single call to the bridge is that of bo: the run begun for ada stops once her library has
  // come, before it copies anything.
  expect([[...ownPacksByLocalId.value.keys()], syncCommunity.mock.calls.length]).toEqual([['here'], 1])
})

test('a template that the player gives up while the list of them comes does not come back', async () => {
  const template = { packId: 'a', versionNumber: 1, listedVersionNumber: 1, authorDisplayName: null, definition: {} }
  const { answers } = fakeService({
    'GET /api/style-packs/library': { own: [], saved: [template] },
    'DELETE /api/style-packs/a/save': {},
  })
  const kept: number[] = []
  fakeBridge({
    stylePacks: {
      async syncCommunity({ saved }: { saved: unknown[] }) {
        kept.push(saved.length)
        answers['GET /api/style-packs/library'] = { own: [], saved: [] }
        // Only in the first round, since a change in each round would make the sync begin again
        // without end.
        if (kept.length === 1) await stylePackApi.unsave('a')
        return { ok: true, localIds: {} }
      },
    },
  })
  await syncCommunityPacks()
  // The first round still copies the template; the change then makes it read the library again,
  // which is empty by now.
  expect(kept).toEqual([1, 0])
})

test.each([
  ['is here', { ok: true }, []],
  ['is on another computer', { ok: false, reason: 'not-found' }, ['name: Mine\nid: here\n']],
])('a template of the player’s own that %s can be edited', async (_where, found, brought) => {
  const texts: string[] = []
  fakeService({ 'GET /api/style-packs/library': libraryOf('mine') })
  fakeBridge({
    stylePacks: {
      syncCommunity: async () => ({ ok: true, localIds: { mine: 'here' } }),
      get: async () => found,
      // `push` answers the new length, which is never 0 here, so the object after it is what the
      // call gives.
      import: async (text: string) => texts.push(text) && { ok: true, summary: { id: 'here' } },
    },
  })
  // The definition says `mine`, yet the text brought must say `here`: the id on this computer
  // replaces it.
  const detail = { packId: 'mine', sourcePackId: 'mine', definition: { name: 'Mine', id: 'mine' } }
  expect([await bringOwnPack(detail as Partial<PackDetail> as PackDetail), texts]).toEqual(['here', brought])
})
