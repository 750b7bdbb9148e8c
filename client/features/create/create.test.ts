/*
 * Mounts the creation component with real stores, an in-memory router and a faked service, and
 * uses it as a player would, by clicking, typing and turning the phone. Each test sets the answers
 * of the service, calls `open`, and then looks at the document, the stores or the recorded
 * requests. Elements are found by their test ids in the whole document, since the component is
 * attached to its body. `open` also replaces `matchMedia` and keeps the lists it hands out in
 * `queries`, through which `resizeTo` later announces another width.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { effectScope, markRaw } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { useFreeCorner } from '../../core/screen/free-corner.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { useContentUploadStore } from '../../domain/library/upload/content-upload.ts'
import { useContentCreateStore, useContentSectionStore } from '../../domain/posts/content-create.ts'
import { useOutbox } from '../../domain/posts/outbox.ts'
import { usePostFlowStore } from '../../domain/posts/post-flow.ts'
import type { CloudClip } from '../../domain/cloud/index.ts'
import { fakeService } from '../../test/fakes.ts'
import { testI18n } from '../../test/i18n.ts'
import ContentCreation from './ContentCreation.vue'

const PUBLISH = 'POST /api/posts/clip/library'
/**
 * Pages are counted from 0 and hold 24 clips, so a test that needs a full page has to answer with
 * 24.
 */
const LIBRARY = (page: number) => `GET /api/cloud-clips?page=${page}&size=24&sort=newest`

/**
 * Only clip 1 belongs to another game, which shows whose game a post takes. `facts` come last and
 * replace the defaults.
 */
const clip = (number: number, facts: object = {}) => ({
  cloudClipId: `clip-${number}`,
  clipUrl: `https://files/clip-${number}.mp4`,
  title: `Clip ${number}`,
  gameName: number === 1 ? 'Saltmere' : 'Driftline 88',
  createdAt: '2026-05-02T12:00:00Z',
  durationSec: 10,
  origin: 'DESKTOP_UPLOAD',
  status: 'READY',
  mediaKind: 'VIDEO',
  safetyStatus: 'APPROVED',
  ...facts,
})

const all = <Found extends HTMLElement>(id: string) =>
  Array.from(document.querySelectorAll<Found>(`[data-testid="${id}"]`))
/**
 * Throws instead of returning undefined, so that `vi.waitFor` in `shown` keeps trying and a
 * failure names the missing element.
 */
const one = <Found extends HTMLElement>(id: string) => {
  const [found] = all<Found>(id)
  if (!found) throw new Error(`there is no ${id}`)
  return found
}
const pressedTiles = () => all('post-flow-tile').map((tile) => tile.getAttribute('aria-pressed'))
const shown = (id: string) => vi.waitFor(() => one(id))

let queries: { limit: number; list: EventTarget }[] = []

/** Changes the width of the window, as rotating a phone does. */
function resizeTo(width: number) {
  // Each list compares the new width with its own limit, and the answer travels on the event: at a
  // limit of 600, a width of 844 gives `matches: false`.
  for (const { limit, list } of queries)
    list.dispatchEvent(Object.assign(new Event('change'), { matches: width <= limit }))
}

async function open({ width = 1280, signedIn = true, path = '/explore' } = {}) {
  // Starts anew, so that `resizeTo` doesn't reach the lists of an earlier test.
  queries = []
  vi.stubGlobal('matchMedia', (query: string) => {
    // A query without a `max-width` gets the limit 0 and therefore matches at no real width.
    const limit = Number(/max-width: (\d+)px/.exec(query)?.[1] ?? 0)
    const list = Object.assign(new EventTarget(), { matches: width <= limit })
    queries.push({ limit, list })
    return list
  })
  const router = createRouter({
    history: createMemoryHistory(),
    routes: ['content', 'create-playlist', 'add-review', 'explore'].map((name) => ({
      name,
      path: `/${name}`,
      component: { render: () => null },
    })),
  })
  await router.push(path)
  // Gives the stores the router as a property. `markRaw` keeps Vue from wrapping it in a reactive
  // proxy.
  const pinia = createPinia().use(() => ({ router: markRaw(router) }))
  setActivePinia(pinia)
  mount(ContentCreation, { attachTo: document.body, global: { plugins: [pinia, router, testI18n()] } })
  // The player signs in after the mount, so the component has to react to the change and can't
  // rely on what it saw during setup.
  if (signedIn) {
    const session = useAuthenticationStore()
    session.token = 'token'
    session.currentUser = { userId: 'okto', displayName: 'okto_9', birthDate: '2000-01-01' }
  }
  await flushPromises()
  return router
}

test('a refused post is opened again with its clips, order, text and game', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const service = fakeService({ [LIBRARY(0)]: [1, 2, 3, 4, 5, 6].map((number) => clip(number)), [PUBLISH]: 507 })
  await open()
  usePostFlowStore().open()
  await vi.waitFor(() => expect(all('post-flow-tile')).toHaveLength(6))
  for (const tile of all('post-flow-tile')) tile.click()
  await flushPromises()
  expect(pressedTiles(), 'the sixth finds no place').toEqual(['true', 'true', 'true', 'true', 'true', 'false'])
  // Lets go of the third to fifth tile, which leaves clips 1 and 2 in this order.
  for (const tile of all('post-flow-tile').slice(2, 5)) tile.click()
  await flushPromises()

  // Moves the first clip one place to the right. This is why the expected request starts with
  // `clip-2` and names its game, "Driftline 88".
  one('post-flow-thumb').dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowRight', altKey: true, bubbles: true }))
  const field = one<HTMLTextAreaElement>('post-flow-caption')
  field.value = ' Twice! '
  field.dispatchEvent(new Event('input'))
  await flushPromises()
  one('post-flow-submit').click()

  // The request has the caption without its outer spaces, while the field that is opened again
  // must show it exactly as typed.
  const sent = { caption: 'Twice!', gameName: 'Driftline 88', cloudClipIds: ['clip-2', 'clip-1'] }
  await vi.waitFor(() => expect(service.count(PUBLISH)).toBe(1))
  await vi.waitFor(() => expect(usePostFlowStore().visible).toBe(true))
  await vi.waitFor(() => expect(one<HTMLTextAreaElement>('post-flow-caption').value).toBe(' Twice! '))
  const author = { userId: 'me', displayName: 'Me' }
  // The service refused the first try with 507 and accepts from here on. Two equal bodies prove
  // that nothing was lost or reordered in between.
  service.answers[PUBLISH] = { postId: 'post-1', status: 'READY', author, media: [] }
  one('post-flow-submit').click()
  await vi.waitFor(() => expect(useOutbox().posted[0]?.postId).toBe('post-1'))
  const bodies = service.calls.filter(({ name }) => name === PUBLISH).map(({ body }) => JSON.parse(String(body)))
  expect(bodies).toEqual([sent, sent])
})

test('a clip that was posted meanwhile can be removed from the draft', async () => {
  fakeService({ [LIBRARY(0)]: [clip(1, { postId: 'post-1' }), clip(2)] })
  await open()
  const flow = usePostFlowStore()
  // The draft still has clip 1 as unposted, while the library already knows its post. The tile
  // must stay usable until the clip is let go, and is disabled afterwards, so it can't be picked
  // again.
  flow.restoreDraft = { clips: [clip(1), clip(2)] as CloudClip[], caption: '', gameName: null }
  flow.open()
  await vi.waitFor(() => expect(pressedTiles()).toEqual(['true', 'true']))
  one('post-flow-tile').click()
  await vi.waitFor(() => expect(pressedTiles()).toEqual(['false', 'true']))
  expect(one<HTMLButtonElement>('post-flow-tile').disabled).toBe(true)
})

test('pages without any clip that could be posted are skipped', async () => {
  // These 24 clips fill the first page, and none of them may be offered. The single tile must come
  // from the second page, without the test scrolling or asking for more.
  const received = Array.from({ length: 24 }, (_, index) => clip(index, { origin: 'SHARE_CONNECT' }))
  fakeService({ [LIBRARY(0)]: received, [LIBRARY(1)]: [clip(30)] })
  await open()
  usePostFlowStore().open()
  await vi.waitFor(() => expect(all('post-flow-tile')).toHaveLength(1))
})

test('on a phone, players can post their own pictures', async () => {
  fakeService({ [LIBRARY(0)]: [] })
  await open({ width: 390 })
  const input = await shown('library-input')
  const choose = vi.spyOn(input, 'click')
  expect(all('app-floating-actions')).toEqual([])
  usePostFlowStore().open()
  ;(await shown('post-flow-from-phone')).click()
  // The button must press the file input exactly once and close the flow.
  expect([choose.mock.calls.length, usePostFlowStore().visible]).toEqual([1, false])
})

test('rotating a phone keeps the chosen video and its text', async () => {
  fakeService({})
  await open({ width: 390 })
  const input = await shown('library-input')
  // A script can't put a plain array into `files`, so a property on the element itself hides the
  // built-in one.
  Object.defineProperty(input, 'files', { value: [new File(['film'], 'film.mp4', { type: 'video/mp4' })] })
  input.dispatchEvent(new Event('change'))
  // `vi.waitFor` would accept null as a result, so a missing field has to become a rejection to be
  // tried again.
  const field = await vi.waitFor(() => document.querySelector('textarea') ?? Promise.reject(new Error('no caption')))
  field.value = 'Sideways'
  field.dispatchEvent(new Event('input'))
  resizeTo(844)
  await flushPromises()
  // `toMatchObject` compares the list of videos by its length alone. A second one would mean that
  // both layouts are shown at once.
  expect([document.querySelector('textarea')?.value, document.querySelectorAll('video')]).toMatchObject([
    'Sideways',
    { length: 1 },
  ])
})

test('the button in the corner creates what the page is about', async () => {
  fakeService({})
  const router = await open({ path: '/content' })
  one('app-floating-post').click()
  expect([one('app-floating-post').getAttribute('aria-label'), useContentUploadStore().visible]).toEqual([
    'Upload',
    true,
  ])
  // The route stays the same here, so the button has to follow the section by itself.
  useContentSectionStore().section = 'playlists'
  await flushPromises()
  expect(one('app-floating-post').getAttribute('aria-label')).toBe('New playlist')
  one('app-floating-post').click()
  expect(useContentCreateStore().playlistEditorVisible).toBe(true)
  await router.push('/explore')
  await flushPromises()
  one('app-floating-post').click()
  expect(useContentCreateStore().visible).toBe(true)
})

/**
 * Waits first, because the buttons only appear or vanish once Vue has updated the page.
 */
async function isThere() {
  await flushPromises()
  return all('app-floating-actions').length > 0
}

test('the buttons in the corner are hidden while the player writes or edits something', async () => {
  fakeService({})
  await open()
  // The field lies outside the component, so the focus has to be noticed in the whole document.
  const field = document.body.appendChild(document.createElement('textarea'))
  expect(await isThere()).toBe(true)
  field.focus()
  expect(await isThere()).toBe(false)
  field.blur()
  expect(await isThere()).toBe(true)
  // The scope stands in for a component that needs the corner. Stopping it runs its cleanup, as
  // unmounting would, and the buttons must return.
  const work = effectScope()
  work.run(() => useFreeCorner())
  expect(await isThere()).toBe(false)
  work.stop()
  expect(await isThere()).toBe(true)
})

test('a guest is asked to sign in before creating anything', async () => {
  fakeService({})
  await open({ signedIn: false })
  // The button is there for guests too, but pressing it must not open the dialog.
  one('app-floating-post').click()
  expect(useContentCreateStore().visible).toBe(false)
})
