import { makeManyClips } from '../desktop/library/test/library-fixture.ts'
import { passFirstVisits } from './first-visit.ts'
import { clipsFolderIn, startKestova } from './kestova.ts'

/** As many as fit on the screen. */
const CLIPS = 6
const TURNS = 30

/** How much the window grows when thirty clips are opened and closed one after another. */
export async function measureWindow() {
  const kestova = await startKestova({ prepare: (home) => makeManyClips(clipsFolderIn(home), CLIPS) })
  try {
    const { page } = kestova
    await passFirstVisits(page)
    await page.goto('http://kestova.localhost/content?tab=clips')
    const tools = await page.context().newCDPSession(page)

    const cards = page.getByTestId('media-card')
    async function openAndClose(turn: number) {
      await cards.nth(turn % CLIPS).click()
      await page.locator('.media-lightbox video').first().waitFor()
      await page.keyboard.press('Escape')
      await page.locator('.media-lightbox').waitFor({ state: 'detached' })
    }
    async function held() {
      // The first run may free objects that kept others alive.
      for (let run = 0; run < 3; run += 1) await tools.send('HeapProfiler.collectGarbage')
      const { nodes } = await tools.send('Memory.getDOMCounters')
      const { usedSize } = await tools.send('Runtime.getHeapUsage')
      return { nodes, bytes: usedSize }
    }

    async function openAll() {
      for (let turn = 0; turn < TURNS; turn += 1) await openAndClose(turn)
      return held()
    }

    const before = await openAll() // by then the viewer's code is loaded, and the browser has compiled it
    const after = await openAll()
    return { nodes: after.nodes - before.nodes, bytes: after.bytes - before.bytes }
  } finally {
    await kestova.stop()
  }
}
