/*
 * Opens addresses as different visitors through the real routes and guards, with a faked service
 * and desktop bridge, and checks where each one ends up. `visit` sets up the stored session,
 * router and store for one visitor, and its `open` navigates and reports the resulting address.
 * Later tests look at side effects as well: the remembered destination, the guest gate, the
 * settings sheet and what happens when another tab changes the session.
 */
import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { createApp, markRaw } from 'vue'
import { getAppI18n } from '../../i18n/index.ts'
import { routes } from '../../routes.ts'
import { fakeBridge, fakeService } from '../../test/fakes.ts'
import { useAuthenticationStore } from '../session/auth-store.ts'
import { useGuestGate } from '../session/guest-gate.ts'
import { SELECT_ACCOUNT_KEY } from '../session/stored-session.ts'
import { createAppRouter } from './router.ts'
import { useSessionNavigation } from './session-navigation.ts'
import { settingsSheetOpen, takeSettingsDetail, takeSettingsRequest } from './settings-sheet.ts'

const PLAYER = { userId: 'u1', displayName: 'mirelle', birthDate: '1998-05-14' }

/**
 * Nothing given means a visitor on the web who isn't signed in. `activities` is unknown so that a
 * test can send a malformed flag: the text 'true' leaves the feature off, and only the boolean
 * turns it on.
 */
interface Visitor {
  desktop?: boolean
  user?: object
  activities?: unknown
}

/** A page that has just been opened; `open` answers where the visitor ends up. */
function visit({ desktop = false, user, activities = false }: Visitor = {}) {
  // Comes before the router is made, because its web history starts from the address the window
  // has at that moment, which may be left from an earlier test.
  history.replaceState({}, '', '/')
  fakeService({ 'GET /api/config/features': { activities }, 'GET /api/users/authorized': user ?? 401 })
  // The desktop gets its tokens over the bridge, while the web finds one in localStorage. Without
  // a user neither has any, and the service answers 401.
  const host = fakeBridge({ readDesktopTokens: async () => user && { accessToken: 'a', refreshToken: 'r' } })
  if (!desktop) vi.stubGlobal('electronAPI', undefined)
  if (user && !desktop) localStorage.setItem('kestova.session.token', 'a')

  // Pinia must belong to an app before `use` below takes effect at once; until then it only queues
  // its plugins.
  const pinia = createPinia()
  createApp({}).use(pinia)
  const router = markRaw(createAppRouter(routes))
  // Where a visitor ends up doesn't depend on the pages themselves, and some take seconds to load here.
  for (const { components } of router.getRoutes()) if (components) components['default'] = { render: () => null }
  // Has to come before the store is first created, since a plugin reaches only stores made after
  // it. The router is marked raw so that the store doesn't make it reactive.
  pinia.use(() => ({ router }))
  setActivePinia(pinia)
  const store = useAuthenticationStore()
  // Stands in for the real sign-in, which would leave the page, and lets tests count the attempts.
  store.loginWithOAuth = vi.fn<() => Promise<void>>(async () => {})

  // The push settles after redirects have been followed. If a guard refuses the navigation, the
  // answer is the address of the page that stayed open.
  const open = async (path: string) => {
    await router.push(path)
    return router.currentRoute.value.fullPath
  }
  return { open, store, ...host }
}

// The sheet's state lives in its module and outlasts a single visit, so an open sheet would carry
// over into the next test.
beforeEach(() => {
  settingsSheetOpen.value = false
})

test.each<[string, Visitor, string, string]>([
  ['a visitor on the web sees the landing page', {}, '/', '/'],
  ['a player on the web starts at the feed', { user: PLAYER }, '/?tos=true', '/feed?tos=true'],
  ['a player may ask for the landing page', { user: PLAYER }, '/?landing=true', '/?landing=true'],
  ['an empty wish for it is none', { user: PLAYER }, '/?landing=', '/feed?landing='],
  ['the desktop has no landing page', { desktop: true }, '/?landing=true', '/feed?landing=true'],
  ['a guest may browse the clips', { desktop: true }, '/content', '/content'],
  ['a guest needs no sign-in page', { desktop: true }, '/login', '/feed'],
  ['a guest starts at the feed where an account is needed', { desktop: true }, '/playlists/create', '/feed'],
  [
    'a new account makes its profile first',
    { user: { ...PLAYER, birthDate: null } },
    '/content?a=1',
    '/create-profile?a=1',
  ],
  ['a finished profile is not made again', { user: PLAYER }, '/create-profile', '/feed'],
  ['a child sees no explore page', { user: { ...PLAYER, birthDate: '2020-01-01' } }, '/explore', '/feed'],
  ['a sleeping feature does not exist', { activities: 'true' }, '/activities/cup', '/'],
  ['a feature that is on does', { activities: true }, '/activities/cup', '/activities/cup'],
  ['old addresses still work', {}, '/community/reviews?sort=TOP&search=x', '/explore?tab=reviews&sort=TOP&q=x'],
  ['unknown addresses say so', {}, '/no/such/page', '/no/such/page'],
])('%s', async (_what, visitor, path, expected) => {
  expect(await visit(visitor).open(path)).toBe(expected)
})

test('a visitor on the web is sent to sign in, and comes back to the page', async () => {
  const { open, store } = visit()
  // Gives the visitor a page to stay on. The refused navigation then answers /explore, while the
  // wanted address is kept with its query for after the sign-in.
  await open('/explore')
  expect(await open('/content?tab=clips')).toBe('/explore')
  expect(store.loginWithOAuth).toHaveBeenCalledTimes(1)
  expect(sessionStorage.getItem('intended_route')).toBe('/content?tab=clips')
})

test('a guest is asked for an account, stays, and is taken there after signing in', async () => {
  const { open } = visit({ desktop: true })
  await open('/content')
  expect(await open('/playlists/create')).toBe('/content')
  const gate = useGuestGate()
  expect([gate.isOpen.value, gate.feature.value]).toEqual([true, 'save_playlist'])
  expect(sessionStorage.getItem('kestova_guest_intent')).toContain('/playlists/create')
  // Turning the offer down also forgets the destination, so a later sign-in has nothing to take
  // the guest back to.
  gate.dismiss()
  expect(sessionStorage.getItem('kestova_guest_intent')).toBeNull()
})

test('pages of the web site open in the system’s browser', async () => {
  const { open, bridge } = visit({ desktop: true })
  await open('/content')
  expect(await open('/creators?from=sidebar')).toBe('/content')
  expect(bridge.openExternalAuth).toHaveBeenCalledWith('https://site.test/creators?from=sidebar')
})

test.each([
  ['/dashboard', { section: 'creator' }, undefined],
  ['/dashboard/account#blocked', { section: 'social', anchor: 'people' }, 'blocked'],
  ['/dashboard/account?steam_connected=true', { section: 'account', anchor: 'integrations' }, undefined],
  ['/dashboard/connections?view=pending', { section: 'social', anchor: 'people' }, 'incoming'],
])('%s opens the settings over the page', async (path, request, people) => {
  const { open } = visit({ user: PLAYER })
  await open('/content?tab=clips')
  // Only the beginning is compared: the page and its query must still be there, whatever the
  // address has after them.
  expect(await open(path)).toMatch(/^\/content\?tab=clips/)
  expect([settingsSheetOpen.value, takeSettingsRequest(), takeSettingsDetail()]).toEqual([true, request, people])
})

test('the settings as the first page of a visit lie over the feed', async () => {
  expect(await visit({ user: PLAYER }).open('/dashboard')).toBe('/feed')
})

test('a page brings its texts along', async () => {
  await visit().open('/explore')
  expect(getAppI18n().global.t('pages.explore.title')).toBe('Explore')
})

test.each([
  ['/content', '/', PLAYER],
  ['/profile/mirelle', '/profile/mirelle', PLAYER],
  ['/create-profile', '/', { ...PLAYER, birthDate: null }],
])('a sign-out in another tab ends the session on %s, too, which leads to %s', async (path, expected, user) => {
  const { open, store } = visit({ user })
  await open(path)
  // The composable is called in the setup of a component that renders nothing, as it needs a
  // mounted component with the router installed.
  const page = mount({ setup: () => (useSessionNavigation(), () => null) }, { global: { plugins: [store.router] } })
  // Browsers send `storage` events only to the other tabs, so the test dispatches by hand what a
  // sign-out elsewhere would cause.
  window.dispatchEvent(new StorageEvent('storage', { key: SELECT_ACCOUNT_KEY, newValue: 'true' }))
  await vi.waitFor(() => expect(store.router.currentRoute.value.path).toBe(expected))
  expect([store.isAuthenticated, localStorage.getItem('kestova.session.token')]).toEqual([false, null])
  page.unmount()
})

test('a page begins anew once another player has signed in beside it, but never in the middle of a sign-in', async () => {
  const reload = vi.spyOn(window.location, 'reload').mockImplementation(() => {})
  const { open, store } = visit({ user: PLAYER })
  const page = mount({ setup: () => (useSessionNavigation(), () => null) }, { global: { plugins: [store.router] } })
  // The last number is the total of reloads so far. The player's own account causes none, another
  // account causes none on /authorize, where the code can be used only once, and the same account
  // on /explore causes the first.
  for (const [path, accountId, reloads] of [
    ['/explore', store.authenticatedAccount?.accountId, 0],
    ['/authorize?code=used-once', 'halvard', 0],
    ['/explore', 'halvard', 1],
  ] as const) {
    await open(path)
    localStorage.setItem('kestova.session.account', JSON.stringify({ accountId }))
    window.dispatchEvent(new StorageEvent('storage'))
    expect(reload).toHaveBeenCalledTimes(reloads)
  }
  page.unmount()
})
