/*
 * Runs the game page against a fake service and checks what the player sees when the game, its
 * deals, its reviews or its picture fail or change. `open` prepares the session, the router and
 * the answers and mounts the page; `press` clicks a button by its name. A test can change
 * `service.answers` while the page is open, so that the next request gets something else.
 */
import { createHead } from '@unhead/vue/client'
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { fakeService } from '../../test/fakes.ts'
import { testI18n } from '../../test/i18n.ts'
import GameGallery from './gallery/GameGallery.vue'
import GamePage from './GamePage.vue'

/**
 * The list price of 1499 cents is what appears as $14.99 beside the deal.
 */
const GAME = {
  externalGameId: 'g1',
  name: 'Longnight',
  platforms: [{ externalGameId: 'g1', source: 'EPIC', priceInCents: 1499, priceCurrency: 'USD' }],
}
const deal = { url: 'https://shop.test', gameTitle: 'Longnight', price: 9.99, currency: 'USD' }
const reviews = '/api/ratings/external-game/g1'
/**
 * The user is the one that `open` signs in, which makes this the player's own review.
 */
const own = { ratingId: 'r1', rating: 4, createdAt: '2026-05-01', user: { userId: 'me', displayName: 'me' } }

const nameOf = (button: Element) => button.getAttribute('aria-label') ?? button.textContent.trim()

/**
 * Tries again until the button exists, then clicks it once. The last match is taken because a
 * dialog's button comes after the page's: the second `Delete` must reach the confirmation, not the
 * review again.
 */
const press = (name: string) =>
  vi.waitFor(() => {
    const found = [...document.querySelectorAll('button')].findLast((button) => nameOf(button).startsWith(name))
    if (!found) throw new Error(`no button ${name} yet`)
    found.click()
  })

/**
 * `answers` comes last in the fake service, so a test can override the defaults, such as the game
 * itself.
 */
async function open(answers: Parameters<typeof fakeService>[0]) {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const service = fakeService({ 'GET /api/games/external/g1': GAME, 'POST /api/price/bundles': [], ...answers })
  const pinia = createPinia()
  // The session store is filled before any component is mounted, so pinia must already be active
  // here.
  setActivePinia(pinia)
  Object.assign(useAuthenticationStore(), { token: 'token', currentUser: { userId: 'me', displayName: 'me' } })
  const page = { template: '' }
  const routes = ['/', '/pathlume', '/games/external/:id', '/profile/:name'].map((path) => ({ path, component: page }))
  const router = createRouter({ history: createMemoryHistory(), routes })
  // The address must be set before mounting, as the tests compare it with where the player ends
  // up.
  await router.push('/games/external/g1')
  const view = mount(GamePage, {
    attachTo: document.body,
    props: { externalGameId: 'g1' },
    global: { plugins: [pinia, router, testI18n(), createHead()] },
  })
  await flushPromises()
  return { service, router, view }
}

test.each([
  [404, '/', ''],
  [500, '/games/external/g1', 'Retry'],
])('a game that answers %i', async (status, path, offered) => {
  const { router, view } = await open({ 'GET /api/games/external/g1': status })
  // Leaving the page is asynchronous, so the address is checked until it fits.
  await vi.waitFor(() => expect(router.currentRoute.value.path).toBe(path))
  expect(view.text()).toContain(offered)
})

test('deals that could not be loaded are loaded again when the player opens them', async () => {
  const { service, view } = await open({ 'POST /api/price/batch': 400 })
  await vi.waitFor(() => expect(service.count('POST /api/price/batch')).toBe(1))
  // Lets the failed request settle before its answer is replaced; the deals can then only come
  // from a second request.
  await flushPromises()
  service.answers['POST /api/price/batch'] = { g1: [deal] }
  await press('Price')
  await vi.waitFor(() => expect(view.get('aside').text()).toContain('$9.99$14.99'))
})

test('deleting a review must be confirmed, and updates the numbers', async () => {
  const page = `${reviews}?page=0&size=5&sort=createdAt%2Cdesc`
  const { service, view } = await open({
    [`GET ${page}`]: [own],
    // A bare number among the answers is a status, like the 204 below. The count is therefore
    // wrapped in an object, which JSON still writes as 1.
    [`GET ${reviews}/count`]: () => Object(1) as object,
    [`GET ${reviews}/distribution`]: { 4: 1 },
    'DELETE /api/ratings/r1': 204,
  })
  await vi.waitFor(() => expect(view.text()).toContain('4.0 based on 1 review'))
  await press('Delete')
  await vi.waitFor(() => expect(document.body.textContent).toContain('Delete this review?'))
  // The dialog is open, but nothing may have been deleted yet.
  expect(service.count('DELETE /api/ratings/r1')).toBe(0)
  // The answers must change before the confirmation, because the page reads the reviews and
  // numbers again after it.
  Object.assign(service.answers, {
    [`GET ${page}`]: [],
    [`GET ${reviews}/count`]: () => Object(0) as object,
    [`GET ${reviews}/distribution`]: {},
  })
  await press('Delete')
  await vi.waitFor(() => expect(view.text()).toContain('No Reviews Yet'))
  expect(view.text()).not.toContain('based on')
})

test("if a picture can't be loaded, the gallery only shows the trailer", async () => {
  const media = [
    { kind: 'image', url: '/cover.webp' },
    { kind: 'video', url: '/trailer.mp4', source: 'STEAM' },
  ] as const
  const gallery = mount(GameGallery, { props: { media }, global: { plugins: [testI18n()] } })
  expect(gallery.findAll('[role="tab"]')).toHaveLength(2)
  await gallery.get('[role="tabpanel"] img').trigger('error')
  // With a single item left there is nothing to switch between, so the tabs disappear.
  expect([gallery.findAll('[role="tab"]').length, gallery.get('button').attributes('aria-label')]).toEqual([
    0,
    'Play trailer',
  ])
})
