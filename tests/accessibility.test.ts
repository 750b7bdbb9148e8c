/*
 * Runs the rules of axe inside the program's own pages and expects no violations, first in a wide
 * window and then in a narrow one, and afterwards compares outlines under forced colours. Both
 * tests share one signed-in program and its page, which `beforeAll` prepares with a single clip.
 * The checks first wait for an element of the real content, because axe judges what is in the page
 * at that moment, and a page that is still empty would prove nothing.
 */
import axe, { type AxeResults } from 'axe-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openClipsSignedIn, passFirstVisits } from './first-visit.ts'
import { type Kestova, startKestova } from './kestova.ts'
import { layClips } from './lay-clips.ts'
import { signIn } from './sign-in.ts'

let kestova: Kestova
beforeAll(async () => {
  kestova = await startKestova({ prepare: (home) => layClips(home, { 'kestova-clip-1700000000000.mp4': {} }) })
  await passFirstVisits(kestova.page)
  await signIn(kestova)
  await openClipsSignedIn(kestova.page)
})
afterAll(() => kestova?.stop())

/**
 * Pages with much to check: a player who shows accounts, a game with its makers, a tournament with players who are out.
 */
const PAGES = {
  'explore?tab=players': 'main li [role=img]',
  'games/external/game-1': 'main dt',
  'activities/4b657374-6f76-4001-8000-000000000003/bracket': 'main article',
}

/** The faults on the page, each with the elements that have it. */
async function findFaults() {
  // The text first defines axe in the page and ends with the call, whose promise `evaluate` waits
  // for. A newly loaded page has lost axe, so the source goes along with each check.
  const { violations } = await kestova.page.evaluate<AxeResults>(`${axe.source}; axe.run()`)
  return violations.map(({ id, nodes }) => [id, ...nodes.map(({ html }) => html)])
}

test.each([1280, 390])('pages work with a screen reader, %i pixels wide', async (width) => {
  const { page } = kestova
  await page.setViewportSize({ width, height: 800 })
  await page.goto('http://kestova.localhost/notifications')
  await page.getByRole('listitem').first().waitFor()
  expect(await findFaults()).toEqual([])

  await page.goto('http://kestova.localhost/content?tab=clips')
  await page.getByTestId('media-card').first().waitFor()
  expect(await findFaults()).toEqual([])

  await page.getByTestId('media-card').first().click()
  await page.getByRole('textbox', { name: 'Out', exact: true }).waitFor()
  expect(await findFaults()).toEqual([])

  for (const [path, part] of Object.entries(PAGES)) {
    await page.goto(`http://kestova.localhost/${path}`)
    await page.locator(part).first().waitFor()
    expect(await findFaults()).toEqual([])
  }

  await page.goto('http://kestova.localhost/dashboard')
  await page.getByRole('button', { name: 'Sign Out' }).waitFor()
  expect(await findFaults()).toEqual([])
  await page.evaluate(() => window.dispatchEvent(new Event('kestova:open-desktop-settings')))
  await page.getByRole('switch').first().waitFor()
  expect(await findFaults()).toEqual([])
})

test('high contrast shows what is chosen and what has the focus', async () => {
  const { page } = kestova
  // Takes the whole computed outline as one text, so a difference in width, style or colour is
  // enough to tell two elements apart.
  const outlineOf = (role: 'radio' | 'menuitem', name: string) =>
    page.getByRole(role, { name }).evaluate((element) => getComputedStyle(element).outline)
  await page.setViewportSize({ width: 1280, height: 800 })
  // Stays set on the shared page, so a test added below would run with forced colours, too.
  await page.emulateMedia({ forcedColors: 'active' })
  await page.goto('http://kestova.localhost/content?tab=clips')
  await page.getByRole('button', { name: /^Sort/ }).press('Enter')
  await page.getByRole('menuitem').first().waitFor()
  expect(await outlineOf('menuitem', 'Newest')).not.toBe(await outlineOf('menuitem', 'Oldest'))
  expect(await outlineOf('radio', 'All')).not.toBe(await outlineOf('radio', 'Imported'))
})
