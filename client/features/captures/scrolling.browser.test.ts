/*
 * Checks in a real browser that the captures page copes with a very large library. It mounts the
 * page on a faked service and desktop bridge, then scrolls, searches and groups as a player would,
 * by events on the real elements. Everything the page reads on opening, from the clips to the
 * route, has to be in place before it is mounted.
 */
import { createPinia } from 'pinia'
import { afterEach, expect, test, vi } from 'vitest'
import { page as browserPage } from 'vitest/browser'
import { createApp } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import type { LibraryClip } from '../../../shared/records/library.ts'
import '../../style.css'
import { fakeBridge, fakeService } from '../../test/fakes.ts'
import { testI18n } from '../../test/i18n.ts'
import { recordVideo } from '../../test/record-video.ts'
import ContentPage from './ContentPage.vue'
import { clipWith } from './test-items.ts'

const CLIPS = 10_000
/**
 * The games take turns: clip 7 gets index 7 % 5 = 2, Saltmere, and each game has 2,000 clips.
 */
const GAMES = ['Hollow Reach', 'Dust Quorum', 'Saltmere', 'Driftline 88', 'Emberwake']
/**
 * Clip n is n hours old, so the clips span more than a year and the first is from today.
 */
const HOUR_MS = 3_600_000

/** None has a preview picture, so the page makes one of each that it shows. */
const clipsOf = (video: string): LibraryClip[] =>
  Array.from({ length: CLIPS }, (_, number) =>
    clipWith({
      id: `clip-${number}`,
      mediaUrl: `${video}#${number}`,
      game: GAMES[number % GAMES.length] ?? '',
      title: `Moment ${number}`,
      capturedAt: new Date(Date.now() - number * HOUR_MS).toISOString(),
    }),
  )

const cards = () => [...document.querySelectorAll('[data-testid="media-card"]')]
/**
 * A card counts as soon as any part of it is within the height of the window.
 */
const inView = () =>
  cards().filter((card) => {
    const { top, bottom } = card.getBoundingClientRect()
    return bottom > 0 && top < window.innerHeight
  })
function type(text: string) {
  const search = document.querySelector<HTMLInputElement>('input[type="search"]')
  // Setting the value fires no event, so the page learns of it only by the one dispatched next.
  if (search) search.value = text
  search?.dispatchEvent(new Event('input'))
}
const choices = () => [...document.querySelectorAll<HTMLElement>('[role="menuitem"]')]

/**
 * Replaced once the page is mounted, so that it is unmounted even if the test fails halfway.
 */
let leave = () => {}
afterEach(() => leave())

test('ten thousand clips scroll, filter and group, with few of them in the page and a picture on each', async () => {
  await browserPage.viewport(1600, 1000)
  const clips = clipsOf(await recordVideo())
  fakeService({})
  fakeBridge({ getClipHotkey: async () => ({ name: 'F7' }), stylePacks: { list: async () => ({ packs: [] }) } })
  Object.assign(window.electronAPI?.media ?? {}, {
    getClips: async () => clips,
    getScreenshots: async () => [],
    getPendingClips: async () => [],
    getGameIcons: async () => [],
    getConsent: async () => 'declined',
    scan: async () => ({ supported: true, sources: [], totalClips: CLIPS }),
    getCaptureConfig: async () => ({ folder: '/', hotkeyName: 'F6' }),
  })
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/:all(.*)*', component: ContentPage }],
  })
  // Done before mounting, so that the page finds the clips tab in its address.
  await router.push('/content?tab=clips')
  // Gives each store the router as a property.
  const pinia = createPinia().use(() => ({ router }))
  const page = createApp(ContentPage).use(testI18n()).use(pinia).use(router)
  page.mount(document.body.appendChild(document.createElement('div')))
  leave = () => page.unmount()
  await vi.waitFor(() => expect(cards().length).toBeGreaterThan(4))

  for (let screen = 0; screen < 20; screen += 1) {
    // Each of the 20 steps must bring at least one card that wasn't visible before, or the list
    // has stopped filling.
    const before = inView()
    window.scrollBy(0, window.innerHeight)
    await vi.waitFor(() => expect(inView().some((card) => !before.includes(card))).toBe(true))
  }
  // Cards that were scrolled past must have been removed, or their number would grow with the
  // distance.
  expect(cards().length).toBeLessThan(120)
  // Without a graphics card, a busy machine takes more than a second for each picture.
  await vi.waitFor(() => expect(inView().filter((card) => !card.querySelector('img'))).toEqual([]), 120_000)

  type('moment 99')
  await vi.waitFor(() => expect(cards()[0]?.textContent).toContain('Moment 99'))
  // Clears the search, so that the grouping works on all clips again.
  type('')

  document.querySelector<HTMLElement>('[aria-label^="Sort"]')?.click()
  const byDate = await vi.waitUntil(() => choices().find(({ textContent }) => textContent.includes('By date')))
  byDate.click()
  // Clip 0 was captured just now, so the newest group has to come first.
  await vi.waitFor(() => expect(document.querySelector('h2')?.textContent).toContain('Today'))
})
