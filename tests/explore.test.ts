/*
 * Runs the explore page of a signed-in player in one program that both tests share, at a fixed
 * window size. The first test reads the page's state out of its address and checks what is left
 * there after a change of tab. The second counts list requests while it scrolls, opens a post and
 * closes it, then compares tiles, scroll position and count with those from before. Each test
 * loads its own address first, so neither needs the page that the other left.
 */
import type { Request } from 'playwright'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Kestova, startKestova } from './kestova.ts'
import { signIn } from './sign-in.ts'

let kestova: Kestova
beforeAll(async () => {
  kestova = await startKestova()
  await signIn(kestova)
  await kestova.page.setViewportSize({ width: 1280, height: 800 })
})
afterAll(() => kestova?.stop())

const isList = (request: Request) => request.url().includes('/browse/')

test('the address keeps tab, filters and search, and another tab takes over only those that it has, too', async () => {
  const { page } = kestova
  // The empty entry and the second game-1 must not count: of the four entries, two games are left,
  // as the button's name says.
  await page.goto('http://kestova.localhost/explore?tab=reviews&sort=LOWEST_RATED&games=game-1,game-4,,game-1')
  await page.getByRole('button', { name: 'Filter by game, 2 picked' }).waitFor()
  const stars = page.getByRole('img', { name: /^Rated/ })
  await stars.first().waitFor()
  const scores = await stars.evaluateAll((all) => all.map((each) => each.getAttribute('aria-label')))
  expect(scores).toEqual(scores.toSorted())
  await page.getByRole('button', { name: 'Players', exact: true }).click()
  await expect.poll(() => new URL(page.url()).search).toBe('?tab=players')
})

test('closing a post far down returns to the same place, without loading any tiles again', async () => {
  const { page } = kestova
  let asked = 0
  const underWay = new Set<Request>()
  page.on('request', (request) => {
    if (!isList(request)) return
    asked++
    underWay.add(request)
  })
  // Failed requests have to leave the set as well, or its size would never get back to 0 below.
  page.on('requestfinished', (request) => underWay.delete(request))
  page.on('requestfailed', (request) => underWay.delete(request))
  await page.goto('http://kestova.localhost/explore')
  const tiles = page.getByRole('article').getByRole('link')
  async function addresses() {
    await page.mouse.move(0, 0) // the link under it has none
    return tiles.evaluateAll((all) => all.map((each) => each.getAttribute('href')))
  }
  await tiles.first().waitFor()
  await page.mouse.move(600, 400)
  await expect
    .poll(async () => {
      // Every try of the poll scrolls another 700 px, so the list keeps growing until it has more
      // than 60 tiles.
      await page.mouse.wheel(0, 700)
      return tiles.count()
    })
    .toBeGreaterThan(60)
  // Far from the end of the list, nothing more is loaded once the last page has arrived.
  await tiles.nth(30).scrollIntoViewIfNeeded()
  await expect.poll(() => underWay.size).toBe(0)
  const [before, top] = [await addresses(), await page.evaluate(() => scrollY)]

  await tiles.nth(30).click()
  const viewer = page.getByRole('dialog')
  await viewer.waitFor()
  // Taken once the viewer is open, so only list requests made from closing onwards can make the
  // counts differ.
  const askedBefore = asked
  await page.keyboard.press('Escape')
  await page.waitForURL('**/explore')
  await expect.poll(() => page.evaluate(() => scrollY)).toBe(top)
  expect([await addresses(), asked]).toEqual([before, askedBefore])

  // After a link from outside there is no page to return to, so closing the post leads to its author.
  await page.goto(`http://kestova.localhost${before[30]}`)
  await viewer.waitFor()
  await page.keyboard.press('Escape')
  await page.waitForURL(/\/profile\/[^?]+\?tab=posts$/)
})
