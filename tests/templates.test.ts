/*
 * Puts a built-in template on a clip and builds a new template on the canvas, with the buttons
 * that a player would use, then checks the files that come out. Both tests share one Kestova,
 * which gets a clip and its manifest before it starts, and then a signed-in player without
 * templates. The first test looks at pixels of the rendered video. The second reads the template's
 * YAML file, changes it by hand and lets the page save it again.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { colorAt } from '../desktop/media/test/clips.ts'
import { openClipsSignedIn, passFirstVisits } from './first-visit.ts'
import { type Kestova, startKestova } from './kestova.ts'
import { layClips } from './lay-clips.ts'
import { signIn } from './sign-in.ts'

/**
 * The number is a time in milliseconds since 1970: 1700000000000 is 2023-11-14T22:13:20Z, the same
 * moment as `capturedAt` in the manifest.
 */
const NAME = 'kestova-clip-1700000000000.mp4'
/** The service draws videos frame by frame, in a browser. */
const RENDER_MS = 120_000

/** Eight seconds of a game, with three kills in a row from the second second on. */
function layPlay(home: string) {
  // One colour stands for one second. All eight are red, so another colour in the result can only
  // come from the template.
  layClips(home, { [NAME]: { colors: Array.from({ length: 8 }, () => 'red'), size: '1280x720' } })
  const manifests = join(home, 'user-data', 'kestova-manifests')
  mkdirSync(manifests, { recursive: true })
  // The moment at second 2 is what the dialog later offers as "0:02 Multi-kill", and its
  // `killCount` is the number drawn on the video.
  const manifest = {
    manifestVersion: 2,
    clipBasename: NAME,
    capture: { capturedAt: '2023-11-14T22:13:20.000Z', durationSec: 8, origin: 'auto' },
    game: { name: 'Valorant' },
    tracks: {},
    moments: [{ atSec: 2, category: 'multikill', source: 'gep-event', context: { killCount: 3 } }],
    captions: [],
  }
  // The manifest keeps the whole name of the clip, with its ending, and adds `.json`:
  // `kestova-clip-1700000000000.mp4.json`.
  writeFileSync(join(manifests, `${NAME}.json`), JSON.stringify(manifest))
}

let kestova: Kestova
beforeAll(async () => {
  kestova = await startKestova({ prepare: layPlay })
  await passFirstVisits(kestova.page)
  await signIn(kestova, 'email|player-rookandrye') // has no templates, so the built-in ones are offered
  await openClipsSignedIn(kestova.page)
})
afterAll(() => kestova?.stop())

test('a clip gets its triple kill in the Neon style, even if the page is left and reloaded meanwhile', async () => {
  const { page } = kestova
  const card = page.getByTestId('media-card').filter({ hasText: 'Untitled' })
  // The menu closes when the list of clips is updated, so it may have to be opened again.
  await vi.waitFor(async () => {
    await card.click({ button: 'right' })
    await page.getByRole('menuitem', { name: 'Apply a template' }).click({ timeout: 2000 })
  })

  // A locator is looked up anew at each use, so this one still serves after the reload, when the
  // dialog is opened from the notice.
  const dialog = page.getByRole('dialog', { name: 'Apply a template' })
  await dialog.getByRole('radio', { name: 'Neon' }).click()
  await dialog.getByRole('button', { name: '0:02 Multi-kill' }).waitFor()
  await dialog.getByRole('button', { name: 'Apply' }).click()
  await dialog.getByRole('button', { name: 'Run in background' }).click()
  await page.reload()
  await page.getByRole('button', { name: 'Show the render' }).waitFor()

  // The window is hidden so that pressing the notice has something to bring back, which is checked
  // below.
  await page.evaluate(() => electronAPI.windowControls.minimize())
  // The notice is only there for a few seconds.
  const isPressed = async () => {
    // The notice is found and pressed in the same round, because it could be gone by the next one.
    // The poll ends with the first round that pressed it.
    const notice = (await kestova.view()).notices.find(({ title }) => title === 'Your styled clip is ready')
    if (notice) await kestova.pressNotice(notice.id)
    return notice !== undefined
  }
  await expect.poll(isPressed, { timeout: RENDER_MS }).toBe(true)
  await kestova.seen(({ windows }) => windows.find(({ name, isVisible }) => name === 'main' && isVisible))
  const name = NAME.replace('.mp4', '-styled.mp4')
  await dialog.getByText(`Saved as ${name}.`).waitFor()
  // The kill is at second 2: at 1 s the number isn't there yet, at 3 s it covers the point, and at
  // 6 s it is gone again.
  const styled = join(kestova.clipsFolder, name)
  // A point on the large violet "3".
  expect([1, 3, 6].map((sec) => colorAt(styled, sec, 646, 324))).toEqual(['red', 'magenta', 'red'])
})

test('a new template is built on the canvas, and keeps what was written into its file by hand', async () => {
  const { page } = kestova
  // The name "Kill feed" becomes `kill-feed`, both in the address after saving and in the file
  // name.
  await page.goto('http://kestova.localhost/content/styles/new?name=Kill%20feed')
  await page.getByRole('button', { name: 'Badge + Text' }).click()
  await page.getByRole('button', { name: 'Text box' }).click()
  // Without `exact`, "Save" would also match the button "Saved", since names are compared by
  // substring.
  const save = page.getByRole('button', { name: 'Save', exact: true })
  await save.click()
  await page.waitForURL('**/kill-feed')
  const saved = page.getByRole('button', { name: 'Saved', exact: true })
  // The keyboard focus must stay on the button while its name changes from "Save" to "Saved".
  await expect.poll(() => saved.evaluate((button) => button === document.activeElement)).toBe(true)
  const file = join(kestova.userData, 'style-packs', 'kill-feed.yaml')
  // Takes the words at the very start of a line, which are the top-level fields: nested lines
  // begin with a space or a dash.
  const fields = [...readFileSync(file, 'utf8').matchAll(/^\w+/gm)].map(String)
  expect(fields).toEqual(['id', 'name', 'schemaVersion', 'elements', 'triggers'])

  // The comment is added behind the page's back, and the reload makes the page start from the
  // changed file.
  writeFileSync(file, readFileSync(file, 'utf8').replace('elements:', '# Mine\nelements:'))
  await page.reload()
  const element = page.getByRole('button', { name: 'Move Text box' })
  await element.hover() // waits until the page no longer moves
  const { x = 0, y = 0 } = (await element.boundingBox()) ?? {}
  // The pointer is still on the middle of the element, where `hover` has put it, so this takes
  // hold of it.
  await page.mouse.down()
  await page.mouse.move(x + 150, y + 90, { steps: 4 })
  await page.mouse.up()
  await save.click()
  // `[^]*` runs across line breaks. The comment must still stand right above `elements:`, with the
  // place of the element saved as fractions below it.
  await expect
    .poll(() => readFileSync(file, 'utf8'))
    .toMatch(/# Mine\nelements:[^]*xPercent: 0\.\d+\n +yPercent: 0\.\d+/)
})
