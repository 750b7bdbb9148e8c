import { createPinia } from 'pinia'
import { afterEach, expect, test, vi } from 'vitest'
import { createApp } from 'vue'
import { page as browserPage } from 'vitest/browser'
import { createMemoryHistory, createRouter } from 'vue-router'
import type { LibraryClip } from '../../../shared/records/library.ts'
import '../../style.css'
import { fakeBridge, fakeService } from '../../test/fakes.ts'
import { testI18n } from '../../test/i18n.ts'
import ContentPage from './ContentPage.vue'

const CLIPS = 10_000
const GAMES = ['Hollow Reach', 'Dust Quorum', 'Saltmere', 'Driftline 88', 'Emberwake']
const HOUR_MS = 3_600_000
const FRAME_MS = 1000 / 60
const PICTURES = 40

/** Some real pictures, each with many addresses, so that every card must decode its own. */
async function makePictures(): Promise<readonly string[]> {
  const canvas = new OffscreenCanvas(640, 360)
  const context = canvas.getContext('2d')
  if (!context) throw new Error('no canvas')
  const pictures: string[] = []
  for (let number = 0; number < PICTURES; number += 1) {
    context.fillStyle = `hsl(${number * 9} 60% 40%)`
    context.fillRect(0, 0, 640, 360)
    pictures.push(URL.createObjectURL(await canvas.convertToBlob({ type: 'image/jpeg' })))
  }
  return pictures
}

/** A short video, for clips without a preview picture. */
async function makeFilm(): Promise<string> {
  const canvas = document.createElement('canvas')
  Object.assign(canvas, { width: 1920, height: 1080 })
  const context = canvas.getContext('2d')
  if (!context) throw new Error('no canvas')
  const recorder = new MediaRecorder(canvas.captureStream())
  const film = new Promise<Blob>((resolve) => {
    recorder.addEventListener('dataavailable', ({ data }) => resolve(data), { once: true })
  })
  let hue = 0
  const painting = setInterval(() => {
    context.fillStyle = `hsl(${(hue += 12)} 60% 40%)`
    context.fillRect(0, 0, canvas.width, canvas.height)
  }, 30)
  // Recording starts with the first picture.
  recorder.addEventListener('start', () => setTimeout(() => recorder.stop(), 500))
  recorder.start()
  const address = URL.createObjectURL(await film)
  clearInterval(painting)
  return address
}

const clipsWith = (pictures: readonly string[], film: string): LibraryClip[] =>
  Array.from({ length: CLIPS }, (_, number) => ({
    id: `clip-${number}`,
    kind: 'clip',
    filePath: `/clips/clip-${number}.mp4`,
    mediaUrl: `${film}#${number}`,
    durationSec: 30,
    ...(number % 2 === 0 ? { durationSec: 0 } : { thumbnailUrl: pictures[number % pictures.length] ?? '' }),
    game: GAMES[number % GAMES.length] ?? '',
    title: `Moment ${number}`,
    capturedAt: new Date(Date.now() - number * HOUR_MS).toISOString(),
    fileSize: 20_000_000,
    sourceId: 'kestova',
    sourceName: 'Kestova',
    muted: false,
  }))

const frame = () => new Promise<number>((resolve) => requestAnimationFrame(resolve))

/** How long each frame takes while `act` changes something before each. */
async function framesDuring(count: number, act: (index: number) => unknown): Promise<number[]> {
  const times: number[] = []
  let before = await frame()
  for (let index = 0; index < count; index += 1) {
    act(index)
    const now = await frame()
    times.push(now - before)
    before = now
  }
  return times
}

function report(what: string, times: readonly number[]) {
  const sorted = times.toSorted((a, b) => a - b)
  const late = times.filter((time) => time > FRAME_MS * 1.5).length
  const at = (share: number) => (sorted[Math.floor((sorted.length - 1) * share)] ?? 0).toFixed(1)
  console.log(`${what}: median ${at(0.5)} ms, 95 % ${at(0.95)} ms, longest ${at(1)} ms, ${late}/${times.length} late`)
}

const cards = () => document.querySelectorAll('[data-testid="media-card"]')
const inView = () =>
  [...cards()].filter((card) => {
    const { top, bottom } = card.getBoundingClientRect()
    return bottom > 0 && top < window.innerHeight
  })
const choices = () => [...document.querySelectorAll<HTMLElement>('[role="menuitem"]')]

let leave = () => {}
afterEach(() => leave())

test('ten thousand clips open, scroll, filter and group quickly enough', async () => {
  await browserPage.viewport(1600, 1000)
  const clips = clipsWith(await makePictures(), await makeFilm())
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
  await router.push('/content?tab=clips')
  const pinia = createPinia().use(() => ({ router }))

  const start = performance.now()
  const page = createApp(ContentPage).use(testI18n()).use(pinia).use(router)
  page.mount(document.body.appendChild(document.createElement('div')))
  leave = () => page.unmount()
  await vi.waitFor(() => expect(cards().length).toBeGreaterThan(4))
  console.log(`first clips: ${Math.round(performance.now() - start)} ms`)

  report('this machine at rest', await framesDuring(60, () => {}))
  report('scroll while posters are made', await framesDuring(300, () => window.scrollBy(0, 10)))
  await vi.waitFor(() => expect(inView().filter((card) => !card.querySelector('img'))).toEqual([]), 10_000)
  report('scroll', await framesDuring(120, () => window.scrollBy(0, 60)))
  report('fast scroll', await framesDuring(60, () => window.scrollBy(0, 240)))
  expect(cards().length).toBeLessThan(120)

  const search = document.querySelector<HTMLInputElement>('input[type="search"]')
  const type = (text: string) => {
    if (search) search.value = text
    search?.dispatchEvent(new Event('input'))
  }
  const typed = 'moment 99'
  report('search', await framesDuring(typed.length, (index) => type(typed.slice(0, index + 1))))
  await vi.waitFor(() => expect(cards()[0]?.textContent).toContain('Moment 99'))
  report('clear', await framesDuring(3, (index) => index === 0 && type('')))

  document.querySelector<HTMLElement>('[aria-label^="Sort"]')?.click()
  const byDate = await vi.waitUntil(() => choices().find(({ textContent }) => textContent.includes('By date')))
  report('group', await framesDuring(3, (index) => index === 0 && byDate.click()))
  await vi.waitFor(() => expect(document.querySelector('h2')?.textContent).toContain('Today'))
}, 60_000)
