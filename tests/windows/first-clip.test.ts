import { type ChildProcess, execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import type { Locator, Page } from 'playwright'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { media } from '../../shared/bridge/media.ts'
import { settings } from '../../shared/bridge/settings.ts'
import { passFirstVisits } from '../first-visit.ts'
import { openMainPage } from '../kestova.ts'
import { answerSignIn } from '../sign-in.ts'
import { type BrowserForWindows, openBrowserForWindows } from './browser.ts'
import { startOnWindows, type WindowsKestova } from './windows-kestova.ts'
import { startSampleGame } from './wine.ts'

const PLAYED_MS = 8_000
/** For each step, on a machine that is busy with other things. */
const PATIENCE_MS = 60_000
const CUT_SEC = 4
/** The service draws frame by frame, in a browser. */
const RENDER_MS = 180_000

let browser: BrowserForWindows
let kestova: WindowsKestova
let page: Page
let game: ChildProcess | undefined
beforeAll(async () => {
  browser = await openBrowserForWindows()
  kestova = await startOnWindows({ environment: browser.environment, withScript: true })
  page = await openMainPage(join(kestova.home, 'AppData', 'Roaming', 'Kestova'))
  page.setDefaultTimeout(PATIENCE_MS)
})
afterAll(async () => {
  game?.kill()
  await kestova?.stop()
  browser?.close()
})

const secondsOf = (film: Locator, which: 'currentTime' | 'duration') =>
  film.evaluate((video: HTMLVideoElement, name) => video[name], which)
const clipping = () => page.getByRole('group', { name: /^Clipping Kestova Sample Game/ })
const button = (name: string) => page.getByRole('button', { name, exact: true })

test('a new player signs in, clips a game, cuts the clip, posts it and sees it in the feed', async () => {
  const welcome = page.getByRole('dialog', { name: 'Welcome to Kestova' })
  for (let step = 1; step < 4; step++) await welcome.getByRole('button', { name: 'Next' }).click()
  await welcome.getByRole('button', { name: 'Get started' }).click()

  await page.getByRole('navigation').getByRole('button', { name: 'Sign in' }).click()
  await answerSignIn(kestova)
  await page.getByRole('link', { name: 'mirelle' }).first().waitFor()

  // To Wine the browser's windows are another machine's: a banner would take the keyboard from the game.
  await kestova.ask(settings.setInGameBanner, false)
  game = startSampleGame()
  await clipping().waitFor()
  await delay(PLAYED_MS)
  execFileSync('xdotool', ['key', 'F7'])
  await kestova.seen(({ notices }) => notices.find(({ body }) => body.startsWith('Clip saved')))

  await passFirstVisits(page)
  await page.getByRole('link', { name: 'Content' }).click()
  await page.getByRole('tab', { name: 'Clips' }).click()
  await page.getByTestId('media-card').filter({ hasText: 'Kestova Sample Game' }).click()
  const film = page.locator('.media-lightbox video').first()
  await expect.poll(() => secondsOf(film, 'currentTime'), { timeout: PATIENCE_MS }).toBeGreaterThan(1)

  await page.getByRole('textbox', { name: 'Out', exact: true }).fill(String(CUT_SEC))
  await page.keyboard.press('Enter')
  await button('Trim clip').click()
  await page.getByRole('dialog', { name: 'Trim this clip?' }).getByRole('button', { name: 'Trim clip' }).click()
  await page.getByText('Clip trimmed').waitFor()

  await button('Post to Kestova').click()
  const post = page.getByRole('dialog', { name: 'Post to Kestova' })
  await post.getByRole('textbox', { name: 'Caption' }).fill('My first clip')
  await post.getByRole('button', { name: 'Post to Kestova' }).click()
  await post.waitFor({ state: 'detached' })

  await page.getByRole('link', { name: 'Feed' }).click()
  const posted = page.getByRole('article').filter({ hasText: 'My first clip' }).locator('video')
  await expect.poll(() => secondsOf(posted, 'duration'), { timeout: PATIENCE_MS }).toBeCloseTo(CUT_SEC, 0)
})

test('the local service draws a template, which is laid over the clip', async () => {
  await page.getByRole('link', { name: 'Content' }).click()
  await page.getByTestId('media-card').filter({ hasText: 'Kestova Sample Game' }).click()
  await button('Apply a template').click()
  const dialog = page.getByRole('dialog', { name: 'Apply a template' })
  await dialog.getByRole('radio', { name: 'Podium' }).click()
  await button('Apply').click()
  await expect.poll(() => dialog.innerText(), { timeout: RENDER_MS }).toMatch(/Saved as .+-styled\.mp4\./)
  await page.goto('http://kestova.localhost/feed') // the dialog would hide from the next test whether the game is seen
})

test('Ctrl+C keeps a clip that is being saved for the next start', async () => {
  const saved = async () => (await kestova.ask(media.getClips)).length
  const before = await saved()
  execFileSync('xdotool', ['search', '--name', 'Kestova Sample Game', 'windowactivate', '--sync'])
  await clipping().waitFor()
  await delay(PLAYED_MS)
  execFileSync('xdotool', ['key', 'F7'])
  await vi.waitUntil(async () => (await kestova.ask(media.getPendingClips)).length > 0, PATIENCE_MS)
  await kestova.interrupt()
  await kestova.restart()
  await expect.poll(saved, { timeout: PATIENCE_MS }).toBe(before + 1)
})
