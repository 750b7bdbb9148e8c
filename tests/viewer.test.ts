/*
 * Works the clip viewer by keyboard, mouse and buttons, and checks the playing video and the file
 * on the disk. All tests share one Kestova and one clip, whose file a saved trim changes. So
 * `beforeEach` first restores the original, then loads the page anew and opens the clip, and a
 * test can count on an open viewer without a trim. The small helpers look up their element at each
 * call, and so keep working when the viewer is closed and opened again.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { passFirstVisits } from './first-visit.ts'
import { type Kestova, startKestova } from './kestova.ts'
import { layClips } from './lay-clips.ts'

const NAME = 'kestova-clip-1700000000000.mp4'
const CLIP_SEC = 6
/**
 * One colour for each second, so their number has to agree with `CLIP_SEC`.
 */
const COLORS = ['red', 'blue', 'lime', 'yellow', 'white', 'gray']

let kestova: Kestova
let file: string
beforeAll(async () => {
  kestova = await startKestova({ prepare: (home) => layClips(home, { [NAME]: { colors: COLORS } }) })
  file = join(kestova.clipsFolder, NAME)
  await passFirstVisits(kestova.page)
})
afterAll(() => kestova?.stop())

const button = (name: string) => kestova.page.getByRole('button', { name, exact: true })
const field = (name: 'In' | 'Out') => kestova.page.getByRole('textbox', { name, exact: true })
const video = () => kestova.page.locator('.media-lightbox video').first()
const secondsNow = () => video().evaluate((element: HTMLVideoElement) => element.currentTime)
/**
 * The duration is rounded because an encoded file rarely lasts exactly whole seconds. Polling also
 * covers the change to another file after a trim or a revert.
 */
const waitUntilLoaded = (durationSec: number) =>
  expect.poll(() => video().evaluate((element: HTMLVideoElement) => Math.round(element.duration))).toBe(durationSec)

/**
 * `paused` turns false as soon as playing is asked for, so the time must have moved on from 0 too.
 */
const waitUntilPlaying = () =>
  expect
    .poll(() => video().evaluate((element: HTMLVideoElement) => !element.paused && element.currentTime > 0))
    .toBe(true)

/**
 * Enter makes the viewer take over the text of a field. "In" goes first, which leaves the playhead
 * at the end of the trim.
 */
async function setTrim(from: string, to: string) {
  await field('In').fill(from)
  await field('In').press('Enter')
  await field('Out').fill(to)
  await field('Out').press('Enter')
}

beforeEach(async () => {
  await kestova.page.evaluate(async () => {
    // Only a clip with a saved trim has an original to go back to. This comes before the page is
    // loaded, so that the viewer opens the restored file.
    const [clip] = await electronAPI.media.getClips()
    if (clip?.hasOriginal) await electronAPI.media.revertClip(clip.id)
  })
  // Loading the page also removes listeners that a test has added to the document.
  await kestova.page.goto('http://kestova.localhost/content?tab=clips')
  await kestova.page.getByTestId('media-card').first().click()
  await field('Out').waitFor()
})

test('a trim can be played in a loop before it is saved, and discarding it leaves the file unchanged', async () => {
  const bytes = readFileSync(file)
  const { page } = kestova
  await video().evaluate((element: HTMLVideoElement) => element.pause())

  await field('In').focus()
  // Passing through both fields without typing must not count as a trim, so the button stays
  // disabled.
  for (const _ of ['Out', 'behind it']) await page.keyboard.press('Tab')
  expect(await button('Trim clip').isDisabled()).toBe(true)

  await setTrim('2', '3.5') // the playhead is at the end after this
  await page.keyboard.press('Space')
  // Playing from the end first jumps to the start of the trim, which is the `seeked` awaited here.
  // Then the time is noted at each frame until it falls back, which is the turn of the loop.
  const seen = await video().evaluate(async (element: HTMLVideoElement) => {
    const times: number[] = []
    await new Promise<void>((done) => element.addEventListener('seeked', () => done(), { once: true }))
    while (element.currentTime >= (times.at(-1) ?? 0)) {
      times.push(element.currentTime)
      await new Promise(requestAnimationFrame)
    }
    return [...times, element.currentTime] // the last one is after the turn
  })
  // Within half a second, the times must span the trim from 2 to 3.5, with nothing played outside
  // it.
  expect([Math.min(...seen), Math.max(...seen)]).toEqual([expect.closeTo(2, 0), expect.closeTo(3.5, 0)])

  await page.keyboard.press('Escape')
  const question = page.getByRole('heading', { name: 'Finish trimming?' })
  await question.waitFor()
  expect(await button('Save trim').evaluate((element) => element === document.activeElement)).toBe(true)
  // Escape asks the question, closes it, and then asks it again for the discarding below.
  await page.keyboard.press('Escape') // back to the clip
  await question.waitFor({ state: 'detached' })
  await page.keyboard.press('Escape')
  await button('Discard trim').click()
  await video().waitFor({ state: 'detached' })
  expect(readFileSync(file).equals(bytes)).toBe(true)
})

test('after a trim is saved, the clip plays on from the same picture, and the trim can be undone', async () => {
  const bytes = readFileSync(file)
  const { page } = kestova
  await video().evaluate((element: HTMLVideoElement) => element.pause())
  await setTrim('1', '5')
  // The arrow key moves the start of the trim from 1 to 2, and the playhead goes with it. The trim
  // now lasts from 2 to 5, which gives the three seconds expected after saving.
  await page.getByRole('slider', { name: 'Trim start' }).press('ArrowRight')
  await expect.poll(secondsNow).toBe(2)
  await page.getByRole('slider', { name: 'Seek' }).click() // clicks its middle
  // Where the click lands depends on the layout, so the place is read as soon as it is no longer
  // 2.
  await expect.poll(secondsNow).not.toBe(2)
  const placeSec = await secondsNow()

  await page.keyboard.press('Escape')
  await page.getByRole('dialog', { name: 'Finish trimming?' }).waitFor()
  await page.keyboard.press('Enter') // saves the trim
  const save = page.getByRole('dialog', { name: 'Trim this clip?' }).getByRole('button', { name: 'Trim clip' })
  // Enter goes to whatever has the focus, so it is pressed only once the button has it.
  await expect.poll(() => save.evaluate((element) => element === document.activeElement)).toBe(true)
  await page.keyboard.press('Enter')
  await waitUntilLoaded(3)
  // The new file begins at what was second 2, so the same picture is two seconds earlier: 3.5
  // becomes 1.5.
  await expect.poll(secondsNow).toBeCloseTo(placeSec - 2, 1)

  // Shortcuts must still work with the new file: this key opens the field for a marker's title.
  await page.keyboard.press('m')
  await page.getByRole('textbox', { name: 'Marker title' }).fill('Here')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: /^Here/ }).waitFor()

  await button('Revert to original').click()
  await page.getByRole('dialog').getByRole('button', { name: 'Revert', exact: true }).click()
  await waitUntilLoaded(CLIP_SEC)
  expect(readFileSync(file).equals(bytes)).toBe(true)
})

test('a clip pauses while a question is open, and plays on after it', async () => {
  // Waits until the clip plays, or the pause wouldn't show that the question caused it.
  await waitUntilPlaying()
  await setTrim('1', '4')
  await button('Trim clip').click()
  const question = kestova.page.getByRole('dialog', { name: 'Trim this clip?' })
  await question.waitFor()
  // The pause shows in the speed, which goes to 0 and back to 1.
  const speed = () => video().evaluate((element: HTMLVideoElement) => element.playbackRate)
  await expect.poll(speed).toBe(0)
  await question.getByRole('button', { name: 'Cancel' }).click()
  await expect.poll(speed).toBe(1)
  await kestova.page.keyboard.press('Escape')
  await button('Discard trim').click()
  await video().waitFor({ state: 'detached' })
})

test('right after a trim is saved, Escape closes the clip without a question', async () => {
  const { page } = kestova
  await setTrim('1', '3')
  await button('Trim clip').click()
  // Hides from the viewer how long the new file is.
  await page.evaluate(() => document.addEventListener('loadedmetadata', (event) => event.stopPropagation(), true))
  // `loadedmetadata` doesn't bubble, but on its way down it passes the document first, where the
  // listener above stops it before it gets to the video.
  await page.getByRole('dialog', { name: 'Trim this clip?' }).getByRole('button', { name: 'Trim clip' }).click()
  // Reads the duration from the element itself, so the held-back event doesn't matter here.
  await waitUntilLoaded(2)
  await page.keyboard.press('Escape')
  await expect.poll(() => page.locator('.media-lightbox').count()).toBe(0)
})

test("a double click opens a clip that plays, and clicking an end of the trim doesn't move it", async () => {
  const { page } = kestova
  // Closes the clip that `beforeEach` has opened. Without a trim there is no question.
  await page.keyboard.press('Escape')
  await page.locator('.media-lightbox').waitFor({ state: 'detached' })
  await page.getByTestId('media-card').first().dblclick()
  await field('Out').waitFor()
  await waitUntilPlaying()

  for (const name of ['Trim start', 'Trim end']) {
    const { x, y, width } = (await page.getByRole('slider', { name }).boundingBox()) ?? { x: 0, y: 0, width: 0 }
    // Clicks one pixel inside the inner edge of each handle, away from its middle. If a handle
    // jumped to the pointer, there would be a trim and the button would be enabled.
    await page.mouse.click(name === 'Trim start' ? x + width - 1 : x + 1, y + 20)
  }
  expect(await button('Trim clip').isDisabled()).toBe(true)
})
