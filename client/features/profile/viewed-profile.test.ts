/*
 * Runs the loading of a profile and the visitor's actions together, with a real router and store
 * but a faked service. `open` shows the first profile, and the tests then navigate, change the
 * answers or change the stores. They check where the address leads and which player the store
 * holds in the end.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { useFollowStore } from '../../domain/follows/index.ts'
import { fakeService } from '../../test/fakes.ts'
import { testI18n } from '../../test/i18n.ts'
import { useProfileViewStore } from './profile-view.ts'
import { useViewedProfile } from './use-viewed-profile.ts'
import { useVisitorActions } from './use-visitor-actions.ts'

/**
 * The name is encoded as in the request, so `50%OFF` is looked up as `50%25OFF`.
 */
const pathOf = (name: string) => `GET /api/users/by-displayname/${encodeURIComponent(name)}/profile`
/**
 * The id is the name in lower case. That is why the tests can address Brandt's follow request as
 * `/api/follows/brandt`.
 */
const answerTo = (displayName: string, more: object = {}) => ({
  userId: displayName.toLowerCase(),
  displayName,
  ...more,
})

async function open(name: string, answers: Parameters<typeof fakeService>[0]) {
  setActivePinia(createPinia())
  // A reload by id gets the same answer as the first load by name, or 404 if there is none. The
  // given answers come last, so a test can replace this default.
  const service = fakeService({
    [`GET /api/users/${name.toLowerCase()}/profile`]: answers[pathOf(name)] ?? 404,
    ...answers,
  })
  const store = useProfileViewStore()
  // Both are assigned in the setup of `Screen`, which runs during the first `visit`. They are
  // therefore set by the time `open` returns.
  let read!: ReturnType<typeof useViewedProfile>
  let page!: ReturnType<typeof useVisitorActions>
  const Screen = defineComponent(() => {
    read = useViewedProfile()
    page = useVisitorActions(read.refresh)
    return () => null
  })
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [
      { path: '/', component: { render: () => null } },
      { path: '/profile/:displayName', name: 'user-profile', component: Screen },
    ],
  })
  const visit = async (displayName: string) => {
    await router.push({ name: 'user-profile', params: { displayName }, query: { tab: 'posts' } })
    await flushPromises()
  }
  mount({ template: '<RouterView />' }, { global: { plugins: [testI18n(), router] } })
  await visit(name)
  return { ...service, store, read, page, router, visit }
}

test('the address changes to the player’s own spelling of their name, with a single request', async () => {
  const { calls, router, visit } = await open('50%OFF', { [pathOf('50%OFF')]: answerTo('50%off') })
  await visit('50%Off')
  expect(router.currentRoute.value.fullPath).toBe('/profile/50%25off?tab=posts')
  // Neither the corrected spelling nor the visit to `50%Off` may load again, because all three
  // names differ only in case.
  expect(calls).toHaveLength(1)
})

test('only a player who does not exist leads to the home page, and a failure can be repeated', async () => {
  const { answers, read, router, visit } = await open('Brandt', { [pathOf('Brandt')]: 500 })
  // A 500 is a failure, not a missing player, so the viewer stays on the page and can try again.
  expect([read.status, router.currentRoute.value.path]).toEqual(['error', '/profile/Brandt'])
  answers[pathOf('Brandt')] = answerTo('Brandt')
  await read.load()
  expect(read.status).toBe('ok')
  await visit('nobody')
  expect(router.currentRoute.value.path).toBe('/')
})

test('a player who was deleted meanwhile also leads to the home page', async () => {
  // The name still finds Ada, but her id answers 404. An open profile is refreshed by id, so only
  // the refresh fails.
  const { read, router } = await open('Ada', { [pathOf('Ada')]: answerTo('Ada'), 'GET /api/users/ada/profile': 404 })
  await read.refresh()
  await flushPromises()
  expect(router.currentRoute.value.path).toBe('/')
})

test('a late answer for another player is ignored', async () => {
  const { store, visit } = await open('okto', {
    [pathOf('okto')]: answerTo('okto'),
    [pathOf('Brandt')]: answerTo('Brandt'),
  })
  // Kept before the stub replaces it, so that the wrapper can pass requests on to the service's
  // fake.
  const { fetch } = globalThis
  let answerLate!: () => void
  vi.stubGlobal('fetch', async (url: string, request: RequestInit) => {
    // The request for `slow` waits until `answerLate` is called. It is then sent on as `okto`, so
    // the late answer is a valid profile that could wrongly replace Brandt's.
    if (url.includes('slow')) await new Promise<void>((late) => (answerLate = late))
    return fetch(url.replace('slow', 'okto'), request)
  })
  await visit('slow')
  await visit('Brandt')
  answerLate()
  await flushPromises()
  expect(store.viewedUser?.displayName).toBe('Brandt')
})

// The number must change without a reload: 4 becomes 5, while an unknown count stays null instead
// of turning into 1.
test.each([
  [4, 5],
  [null, null],
])('after following a player with %s followers, %s are shown', async (followerCount, after) => {
  const { store, page } = await open('Brandt', {
    [pathOf('Brandt')]: answerTo('Brandt', { followerCount }),
    'POST /api/follows/brandt': { userId: 'brandt', following: true, followedBy: false },
  })
  Object.assign(useAuthenticationStore(), { token: 'token', currentUser: { userId: 'me', displayName: 'me' } })
  useFollowStore().statusCache = {
    brandt: { userId: 'brandt', following: false, followedBy: false, outgoingRequestId: null, incomingRequestId: null },
  }
  await flushPromises()
  await page.follow()
  expect(store.viewedUser?.followerCount).toBe(after)
})

test('a viewer whom a private player accepts sees the profile at once', async () => {
  const { answers, store } = await open('Moth', {
    [pathOf('Moth')]: answerTo('Moth', { privateAccount: true, profileRestricted: true }),
  })
  const stranger = {
    userId: 'moth',
    following: false,
    followedBy: false,
    outgoingRequestId: 'r',
    incomingRequestId: null,
  }
  useFollowStore().statusCache = { moth: stranger }
  Object.assign(useAuthenticationStore(), { token: 'token', currentUser: { userId: 'me', displayName: 'me' } })
  // Lets the watcher see `following: false` first. If the acceptance came in the same flush, the
  // status would go straight from undefined to true, which doesn't count as a change.
  await flushPromises()
  answers['GET /api/users/moth/profile'] = answerTo('Moth', { privateAccount: true })
  useFollowStore().statusCache['moth'] = { ...stranger, following: true }
  await flushPromises()
  // The new answer has no `profileRestricted`, so this also proves that the old profile was
  // replaced and not merged.
  expect(store.viewedUser).toEqual(answerTo('Moth', { privateAccount: true }))
})

test('a change that the player made in another window is shown at once', async () => {
  const { store } = await open('Ada', { [pathOf('Ada')]: answerTo('Ada', { xboxProfile: {} }) })
  const session = useAuthenticationStore()
  session.setCurrentUser(answerTo('Ada', { xboxProfile: {} }))
  session.token = 'token'
  session.setCurrentUser(answerTo('Ada'))
  // Nothing is awaited after the last `setCurrentUser`, so the store has to follow synchronously.
  // The removed `xboxProfile` must disappear as well.
  expect(store.viewedUser).toEqual(answerTo('Ada'))
})
