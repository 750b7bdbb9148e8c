/*
 * Checks the clips page with five prepared clips: counting and search, changes in the folder while
 * the page is open, and posting. `layClips` makes one short sample video, copies it under names
 * that carry a time, and writes an index that gives each copy its game. The tests share one
 * program and its folder, and the page is opened again before each of them. The second test
 * therefore removes the clip that it adds.
 */
import { execFileSync } from 'node:child_process'
import { copyFileSync, mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { findMediaTool } from '../desktop/media/tool/media-tool.ts'
import { openClipsSignedIn, passFirstVisits } from './first-visit.ts'
import { clipsFolderIn, type Kestova, startKestova } from './kestova.ts'
import { signIn } from './sign-in.ts'

const HOUR_MS = 3_600_000
/**
 * Four spellings of one game, which differ in case and in a space at the end, and one other game.
 * The page must count them as 4 and 1.
 */
const GAMES = ['Valorant', 'VALORANT', 'Apex Legends', 'valorant ', 'Valorant']

let kestova: Kestova
/**
 * Set by `layClips`, and copied once more by the test that saves a clip while the page is open.
 */
let sample = ''
/**
 * The name carries the time in milliseconds, so `clipName(24)` is a clip from this time yesterday.
 */
const clipName = (hoursAgo: number) => `kestova-clip-${Date.now() - hoursAgo * HOUR_MS}.mp4`

function layClips(home: string) {
  const folder = clipsFolderIn(home)
  mkdirSync(folder, { recursive: true })
  mkdirSync(join(home, 'user-data'), { recursive: true })
  sample = join(home, 'sample.mp4')
  const sources = [
    '-f',
    'lavfi',
    '-i',
    'testsrc=size=320x180:rate=30:duration=3',
    '-f',
    'lavfi',
    '-i',
    'sine=duration=3',
  ]
  execFileSync(findMediaTool() ?? 'ffmpeg', ['-v', 'error', ...sources, '-pix_fmt', 'yuv420p', sample])
  // The clips are 24 to 120 hours old, the first being the newest. This leaves the heading Today
  // to the clip that a test adds.
  const clips = GAMES.map((game, index) => {
    const name = clipName(24 * (index + 1))
    copyFileSync(sample, join(folder, name))
    // Spreading `false` adds nothing, so only the first clip gets a title.
    return [name, { game, gamePicked: true, ...(index === 0 && { title: 'Four in a row' }) }]
  })
  // The index must be in place before the program starts, which is why all this happens in
  // `prepare`.
  writeFileSync(
    join(home, 'user-data', 'kestova-clip-index.json'),
    JSON.stringify({ version: 1, clips: Object.fromEntries(clips) }),
  )
}

beforeAll(async () => {
  kestova = await startKestova({ prepare: layClips })
  await passFirstVisits(kestova.page)
})
beforeEach(async () => {
  await kestova.page.goto('http://kestova.localhost/content?tab=clips')
  await card().first().waitFor()
})
afterAll(() => kestova?.stop())

/**
 * The hooks above may use this constant, because they run only after the whole module has been
 * loaded.
 */
const card = (text = '') => kestova.page.getByTestId('media-card').filter({ hasText: text })

test('clips are counted for each game, found by their file’s name, and all back without filters', async () => {
  const { page } = kestova
  await page.getByRole('button', { name: /^Jump to game/ }).click()
  const games = await page.getByRole('dialog', { name: 'Jump to game' }).getByRole('option').allInnerTexts()
  // An option shows its name and its count on separate lines: a text of `Valorant`, a line break
  // and `4` becomes two entries.
  expect(games.map((text) => text.split(/\s*\n\s*/))).toEqual([
    ['All games', '5'],
    ['Valorant', '4'],
    ['Apex Legends', '1'],
  ])
  await page.keyboard.press('Escape')

  const search = page.getByRole('searchbox', { name: 'Search clips' })
  const [newest] = await page.evaluate(async () => (await electronAPI.media.getClips()).map(({ filePath }) => filePath))
  // Takes the name without folder and ending, such as `kestova-clip-1700000000000`. The time in it
  // differs for each clip, so exactly one is found.
  await search.fill(/kestova-clip-\d+/.exec(newest ?? '')?.[0] ?? '')
  await expect.poll(() => card().count()).toBe(1)
  await card('Four in a row').waitFor()
  await search.fill('no such moment')
  await page.getByRole('heading', { name: 'No matches' }).waitFor()
  await page.getByRole('button', { name: 'Clear filters' }).click()
  await expect.poll(() => card().count()).toBe(5)
})

test('a clip saved while the page is open appears under Today, can be muted and deleted', async () => {
  const { page, clipsFolder } = kestova
  await page.getByRole('button', { name: /^Sort/ }).click()
  await page.getByRole('menuitem', { name: 'By date' }).click()
  const file = join(clipsFolder, clipName(0))
  // The file is copied past the program, which has to notice the change in its folder by itself.
  copyFileSync(sample, file)
  const today = page.getByRole('heading', { name: /^Today/ })
  await today.waitFor()
  await card().first().locator('img[src^=blob]').waitFor()
  await card().first().hover()
  await card().first().getByRole('button', { name: 'More actions' }).click()
  await page.getByRole('menuitem', { name: 'Mute audio' }).click()
  // The menu item only opens a dialog, whose button has the same name; hence the search within the
  // dialog.
  await page.getByRole('dialog').getByRole('button', { name: 'Mute audio' }).click()
  await expect.poll(() => page.evaluate(async () => (await electronAPI.media.getClips())[0]?.muted)).toBe(true)
  // Deletes the file on disk, not through the page. The heading must go with its only clip.
  rmSync(file)
  await today.waitFor({ state: 'detached' })
})

test('a clip uploads while its post is written, needs one request to publish, and is first in the feed', async () => {
  const { page, serviceUrl } = kestova
  const changes = async () => {
    const all = (await (await fetch(`${serviceUrl}/__test/requests`)).json()) as { route: string }[]
    // A route begins with its method, so requests that only read are left out here.
    return all.map(({ route }) => route).filter((route) => /posts|storage/.test(route) && !route.startsWith('GET'))
  }
  await signIn(kestova)
  await openClipsSignedIn(page)
  await card('Four in a row').hover()
  await card('Four in a row').getByRole('button', { name: 'Post' }).click()
  const composer = page.getByRole('dialog', { name: 'Post to Kestova' })
  await composer.getByText('Ready to post').waitFor()
  // Taken when the upload is done, so that the requests after it belong to the publishing alone.
  const before = await changes()
  await composer.getByLabel('Caption').fill('Four, and none of them saw me')
  await composer.getByRole('button', { name: 'Post to Kestova' }).click()
  await page.getByText('Clip posted to Kestova').waitFor()
  // Cuts off the requests counted before; a single one may remain.
  expect((await changes()).slice(before.length)).toEqual(['POST /api/posts/clip/staged/:uploadId/publish'])
  await page.goto('http://kestova.localhost/feed')
  await expect.poll(() => page.getByRole('article').first().innerText()).toContain('Four, and none of them saw me')
})
