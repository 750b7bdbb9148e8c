import type { Page } from 'playwright'
import { makeManyClips } from '../desktop/library/test/library-fixture.ts'
import { passFirstVisits } from './first-visit.ts'
import { clipsFolderIn, startKestova } from './kestova.ts'

const CLIPS = 10_000
const TURNS = 100
/** So slowly that the page makes a picture of each clip, then past them all. */
const SPEEDS_PX = [20, 240]

const NOTE_FRAMES = `window.frameTimes = []
requestAnimationFrame(function note(time) { frameTimes.push(time); requestAnimationFrame(note) })`

/** How long each frame takes while `act` uses the page, in milliseconds. */
async function framesDuring(page: Page, act: () => Promise<unknown>) {
  await page.evaluate('frameTimes.splice(0)')
  await act()
  const times = await page.evaluate<number[]>('frameTimes')
  return times.slice(1).map((time, index) => time - (times[index] ?? 0))
}

/** How evenly the page moves while a player looks through a large library. */
export async function measureScrolling() {
  const kestova = await startKestova({ prepare: (home) => makeManyClips(clipsFolderIn(home), CLIPS) })
  try {
    const { page } = kestova
    await passFirstVisits(page)
    await page.goto('http://kestova.localhost/content?tab=clips')
    await page.getByTestId('media-card').first().hover()
    await page.evaluate(NOTE_FRAMES)

    const scrolling = await framesDuring(page, async () => {
      for (const px of SPEEDS_PX) for (let turn = 0; turn < TURNS; turn += 1) await page.mouse.wheel(0, px)
    })
    const searching = await framesDuring(page, async () => {
      await page.getByRole('searchbox').pressSequentially('kestova') // finds them all
      await page.getByLabel(/^Sort/).click()
      await page.getByRole('menuitem', { name: 'By date' }).click()
      await page.getByRole('heading', { name: 'November 2023' }).waitFor()
    })
    return { scrolling, searching }
  } finally {
    await kestova.stop()
  }
}
