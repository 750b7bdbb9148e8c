/*
 * Drives the caption studio through the page and compares the result with the captions that the
 * program has stored. One program with one clip of 20 seconds serves the whole test, so each step
 * builds on the cues left by the step before. Input goes through mouse and keyboard, while
 * `stored` reads back through `electronAPI`; it is polled, because a save may lag behind the
 * input.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { passFirstVisits } from './first-visit.ts'
import { type Kestova, startKestova } from './kestova.ts'
import { layClips } from './lay-clips.ts'

const CLIP_SEC = 20

let kestova: Kestova
beforeAll(async () => {
  const colors = Array.from({ length: CLIP_SEC }, () => 'blue')
  kestova = await startKestova({ prepare: (home) => layClips(home, { 'a.mp4': { colors, size: '1920x1080' } }) })
  await passFirstVisits(kestova.page)
})
afterAll(() => kestova?.stop())

const button = (name: string) => kestova.page.getByRole('button', { name, exact: true })
const chip = (index: number) => kestova.page.getByTestId('caption-chip').nth(index)
const stored = () =>
  kestova.page.evaluate(async () => {
    const [{ id } = { id: '' }] = await electronAPI.media.getClips()
    const captions = await electronAPI.captions.getCaptions(id)
    return {
      cues: captions?.cues.map(({ startSec, endSec, text }) => [startSec, endSec, text]),
      width: captions?.style.boxWidthPercent,
    }
  })

/** Drags an element sideways, in pixels. */
async function drag(element: ReturnType<typeof chip>, byPx: number) {
  // `boundingBox` gives null for an element that is not visible; the defaults then turn this into
  // the point 0, 0.
  const { x = 0, y = 0, width = 0, height = 0 } = (await element.boundingBox()) ?? {}
  const [fromX, atY] = [x + width / 2, y + height / 2]
  await kestova.page.mouse.move(fromX, atY)
  await kestova.page.mouse.down()
  await kestova.page.mouse.move(fromX + byPx, atY, { steps: 5 })
  await kestova.page.mouse.up()
}

test('a caption is added at the playhead, cannot overlap another, and is kept after a restart', async () => {
  const { page } = kestova
  await page.goto('http://kestova.localhost/content?tab=clips')
  await page.getByTestId('media-card').first().click()
  await button('Add captions').click()

  await page.getByRole('heading', { name: 'Caption studio' }).waitFor()
  await page.locator('.media-lightbox').waitFor({ state: 'detached' }) // the clip first moves into the studio

  const seek = page.getByRole('slider', { name: 'Seek' }).first()
  // The slider must know the clip's length before `currentTime` is set.
  await expect.poll(() => seek.getAttribute('aria-valuemax')).toBe(String(CLIP_SEC))
  for (const sec of [4, 10]) {
    await page.evaluate((at) => {
      const video = document.querySelector('video')
      if (video) video.currentTime = at
    }, sec)
    // A caption starts where the playhead is, so the seek must have arrived before the button is
    // clicked.
    await expect.poll(() => seek.getAttribute('aria-valuenow')).toBe(String(sec))
    await button('Add a caption manually').click()
    await page.getByRole('textbox', { name: 'Caption text' }).fill(`At ${sec}`)
    await page.keyboard.press('Enter')
    await chip(sec === 4 ? 0 : 1).waitFor()
  }
  const first = [4, 6, 'At 4']
  // A new caption lasts two seconds: 4 to 6, and 10 to 12.
  await expect.poll(stored).toMatchObject({ cues: [first, [10, 12, 'At 10']] })

  // The drag is far longer than the gap. The caption stops at 6, where the first one ends, and
  // keeps its two seconds.
  await drag(chip(1), -1000)
  await expect.poll(stored).toMatchObject({ cues: [first, [6, 8, 'At 10']] })

  await button('Text-safe area ratio: Full frame').click()
  await page.getByRole('option', { name: '9:16' }).click()
  // The width is a fraction of the frame. A 9:16 area of full height takes 607.5 of 1920 pixels,
  // about 0.316, so 0.282 fits inside it.
  await expect.poll(stored).toMatchObject({ width: 0.282 })

  await page.getByRole('button', { name: 'At 10' }).click()
  await page.getByRole('textbox', { name: 'Caption text' }).fill('At 6')
  // Enter is not pressed before the reload, so text that is still being edited must be kept too.
  await page.reload()
  await expect.poll(stored).toMatchObject({ cues: [first, [6, 8, 'At 6']] })

  await kestova.restart({ kill: true })
  expect(await stored()).toEqual({ cues: [first, [6, 8, 'At 6']], width: 0.282 })
})
