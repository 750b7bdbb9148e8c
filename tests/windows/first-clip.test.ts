/*
 * Plays a newcomer's whole path through the real pages: welcome, sign-in, first clip, trim, post
 * and template, then checks that a clip survives an interruption while it is being saved. The
 * browser, the program, the page and the game are shared by both tests. Pages are driven through
 * Playwright, while the game gets its focus and keys through xdotool. Waiting is done on what the
 * program shows or answers, as a save or a render takes an unknown time.
 */
import { type ChildProcess, execFile, execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { promisify } from 'node:util'
import type { Locator, Page } from 'playwright'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { gameState } from '../../shared/bridge/game-state.ts'
import { media } from '../../shared/bridge/media.ts'
import { settings } from '../../shared/bridge/settings.ts'
import { passFirstVisits } from '../first-visit.ts'
import { openMainPage } from '../kestova.ts'
import { answerSignIn } from '../sign-in.ts'
import { type BrowserForWindows, openBrowserForWindows } from './browser.ts'
import { startOnWindows, type WindowsKestova } from './windows-kestova.ts'
import { startSampleGame } from './wine.ts'

const GAME = 'Kestova Sample Game'
const PLAYED_MS = 8_000
/** How long each step may take on a busy machine. */
const PATIENCE_MS = 60_000
/**
 * Less than the time played, so that the trim really takes something away.
 */
const CUT_SEC = 4
/** The service draws videos frame by frame, in a browser. */
const RENDER_MS = 180_000
// Has to exceed the sum of several patient waits and one rendering, which alone may take three
// minutes.
vi.setConfig({ testTimeout: 420_000 })

let browser: BrowserForWindows
let kestova: WindowsKestova
let page: Page
let game: ChildProcess | undefined
beforeAll(async () => {
  // The browser comes first, because the program is started with the environment that leads to it.
  browser = await openBrowserForWindows()
  kestova = await startOnWindows({ environment: browser.environment, withScript: true })
  page = await openMainPage(join(kestova.home, 'AppData', 'Roaming', 'Kestova'))
  page.setDefaultTimeout(PATIENCE_MS)
  // Wine takes the browser's windows for another machine's, so a banner would take the keyboard from the game.
  await kestova.ask(settings.setInGameBanner, false)
})
afterAll(async () => {
  // If the start failed halfway, some of these were never set, and the cleanup must still reach
  // the rest.
  game?.kill()
  await kestova?.stop()
  browser?.close()
})

const secondsOf = (film: Locator, which: 'currentTime' | 'duration') =>
  film.evaluate((video: HTMLVideoElement, name) => video[name], which)
const button = (name: string) => page.getByRole('button', { name, exact: true })
const card = () => page.getByTestId('media-card').filter({ hasText: GAME })

/** Plays the game until there is enough to clip. */
async function play() {
  // Whichever test plays first starts the game. Later calls keep the running one and only bring it
  // to the front again.
  game ??= startSampleGame()
  // With --sync, xdotool waits until a window of this name exists and then until it is active, so
  // a slow start of the game does no harm.
  await promisify(execFile)('xdotool', ['search', '--sync', '--name', GAME, 'windowactivate', '--sync'])
  await vi.waitUntil(() => kestova.ask(gameState.getArmedGame), PATIENCE_MS)
  await delay(PLAYED_MS)
}

test('a new player signs in, clips a game, trims and posts the clip, and applies a template to it', async () => {
  const welcome = page.getByRole('dialog', { name: 'Welcome to Kestova' })
  // Goes through three pages with Next. The fourth has the button that ends the welcome.
  for (let step = 1; step < 4; step++) await welcome.getByRole('button', { name: 'Next' }).click()
  await welcome.getByRole('button', { name: 'Get started' }).click()

  await page.getByRole('navigation').getByRole('button', { name: 'Sign in' }).click()
  await answerSignIn(kestova)
  await page.getByRole('link', { name: 'mirelle' }).first().waitFor()

  await play()
  // The page must say that the game is being clipped before the key is pressed.
  await page.getByRole('group', { name: `Clipping ${GAME}` }).waitFor()
  execFileSync('xdotool', ['key', 'F7'])
  await kestova.seen(({ notices }) => notices.find(({ body }) => body.startsWith('Clip saved')))

  await passFirstVisits(page)
  await page.getByRole('link', { name: 'Content' }).click()
  await page.getByRole('tab', { name: 'Clips' }).click()
  await card().click()
  const film = page.locator('.media-lightbox video').first()
  // A time beyond one second shows that the film really plays and has not merely loaded.
  await expect.poll(() => secondsOf(film, 'currentTime'), { timeout: PATIENCE_MS }).toBeGreaterThan(1)

  // Sets the clip's end to second 4 while its start stays as it is, which leaves the four seconds
  // that are expected in the feed.
  await page.getByRole('textbox', { name: 'Out', exact: true }).fill(String(CUT_SEC))
  await page.keyboard.press('Enter')
  await button('Trim clip').click()
  await page.getByRole('dialog', { name: 'Trim this clip?' }).getByRole('button', { name: 'Trim clip' }).click()
  await page.getByText('Clip trimmed').waitFor()

  await button('Post to Kestova').click()
  const post = page.getByRole('dialog', { name: 'Post to Kestova' })
  await post.getByRole('textbox', { name: 'Caption' }).fill('My first clip')
  await post.getByRole('button', { name: 'Post to Kestova' }).click()
  // The dialog goes away when posting is done, and only then is the feed opened.
  await post.waitFor({ state: 'detached' })

  await page.getByRole('link', { name: 'Feed' }).click()
  const posted = page.getByRole('article').filter({ hasText: 'My first clip' }).locator('video')
  // With 0 digits the length may be off by less than half a second, so 3.6 would pass and 3.4
  // would not. An untrimmed clip would be too long.
  await expect.poll(() => secondsOf(posted, 'duration'), { timeout: PATIENCE_MS }).toBeCloseTo(CUT_SEC, 0)

  await page.getByRole('link', { name: 'Content' }).click()
  await card().click()
  await button('Apply a template').click()
  const dialog = page.getByRole('dialog', { name: 'Apply a template' })
  await dialog.getByRole('radio', { name: 'Podium' }).click()
  await button('Apply').click()
  await expect.poll(() => dialog.innerText(), { timeout: RENDER_MS }).toMatch(/Saved as .+-styled\.mp4\./)
})

test('a clip that is being saved at Ctrl+C is there at the next start', async () => {
  const saved = async () => (await kestova.ask(media.getClips)).length
  // The other test may have left clips behind, so one more than now is expected rather than a
  // fixed number.
  const before = await saved()
  await play()
  execFileSync('xdotool', ['key', 'F7'])
  // The interruption must fall into the save, so it waits until the clip is reported as pending
  // and has been neither missed nor finished.
  await vi.waitUntil(async () => (await kestova.ask(media.getPendingClips)).length > 0, PATIENCE_MS)
  await kestova.interrupt()
  await kestova.restart()
  // Asks the restarted program, which has to have picked up the unfinished clip by itself.
  await expect.poll(saved, { timeout: PATIENCE_MS }).toBe(before + 1)
})
