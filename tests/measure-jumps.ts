import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { openClipsSignedIn, passFirstVisits } from './first-visit.ts'
import { startKestova } from './kestova.ts'
import { layClips } from './lay-clips.ts'
import { signIn } from './sign-in.ts'

const PAGES = [
  'feed',
  'explore',
  'content?tab=clips',
  'activities',
  'activities/4b657374-6f76-4001-8000-000000000010',
  'blog',
  'community/styles',
  'games/external/game-1',
  'hashtag/emberwake',
  'reviews/dustquorum-1',
  'profile/mirelle',
  'dashboard/account',
]
const WINDOWS = [
  { width: 1280, height: 800 },
  { width: 820, height: 1180 },
  { width: 390, height: 844 },
]
/** Shares of a second, so that answers come one after the other, as from a slow service. */
const DELAYS_MS = [700, 900, 1100, 1300]
/** How long a page takes until it is complete. */
const [QUICK_MS, SLOW_MS] = [1500, 5000]

/** All that the client reads. The stream of events stays quick. */
function readRoutes() {
  const folder = join(import.meta.dirname, '..', 'shared', 'service')
  const files = readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter((name) => name.endsWith('.ts'))
  const code = files.map((name) => readFileSync(join(folder, name), 'utf8')).join()
  return [...code.matchAll(/'(GET \/api\/[^']+)'/g)]
    .map(([, route = '']) => route)
    .filter((route) => !route.endsWith('/events'))
}

/** Notes in the page how far anything that is drawn moves; what is being animated, or only grows, doesn't count. */
const NOTE_MOVES = `
if (!window.furthest) {
  window.furthest = { px: 0, what: '' }
  const places = new WeakMap()
  const isDrawn = (element) =>
    element.matches('img, video, svg, button, input, .kestova-skeleton') ||
    [...element.childNodes].some((node) => node.nodeType === Node.TEXT_NODE && node.data.trim())
  const movedBy = (now, before, start, end) => {
    const [first, last] = [now[start] - before[start], now[end] - before[end]]
    return Math.min(Math.abs(first), Math.abs(last), Math.abs(first + last) / 2)
  }
  setInterval(() => {
    const animated = document.getAnimations().map(({ effect }) => effect.target)
    const moving = animated.filter((element) => element && !element.closest('.kestova-skeleton'))
    for (const element of document.body?.querySelectorAll('*') ?? []) {
      const now = element.getBoundingClientRect()
      const isSeen = now.width > 1 && now.bottom > 0 && now.top < innerHeight && isDrawn(element) &&
        element.checkVisibility({ opacityProperty: true, visibilityProperty: true })
      if (!isSeen || element.closest('.capsule') || moving.some((each) => each.contains(element))) continue
      const before = places.get(element)
      places.set(element, now)
      const px = before ? Math.max(movedBy(now, before, 'left', 'right'), movedBy(now, before, 'top', 'bottom')) : 0
      if (px > furthest.px) furthest = { px, what: element.textContent.trim() || element.outerHTML }
    }
  }, 100)
}`

/** How far anything on a page moves while that loads from a slow service, in the worst of all pages and windows. */
export async function measureJumps() {
  const kestova = await startKestova({ prepare: (home) => layClips(home, { 'kestova-clip-1700000000000.mp4': {} }) })
  try {
    const { page } = kestova
    await passFirstVisits(page)
    await signIn(kestova)
    await openClipsSignedIn(page)
    const open = (path: string) => page.goto(`http://kestova.localhost/${path}`)
    // The first visit learns which parts this player has.
    for (const path of PAGES) {
      await open(path)
      await page.waitForTimeout(QUICK_MS)
    }

    await page.addInitScript(NOTE_MOVES)
    for (const [place, route] of readRoutes().entries())
      await kestova.control('disturb', { route, times: 10_000, delayMs: DELAYS_MS[place % DELAYS_MS.length] })
    let worst = { px: 0, where: '' }
    for (const path of PAGES) {
      for (const window of WINDOWS) {
        await page.setViewportSize(window)
        await open(path)
        await page.waitForTimeout(SLOW_MS)
        const { px, what } = await page.evaluate<{ px: number; what: string }>('furthest')
        if (px > worst.px) worst = { px, where: `${path}, ${window.width} px wide: ${what.slice(0, 60)}` }
      }
    }
    return worst
  } finally {
    await kestova.stop()
  }
}
