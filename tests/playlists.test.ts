/*
 * Drives the playlist pages of a running, signed-in program, in part while the service is made to
 * lose or refuse answers. The tests share one program and run in the order written. The last one
 * ends that program, so a test added after it would have no page to work with.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Playlist } from '../client/domain/playlists/playlist.ts'
import { type Kestova, startKestova } from './kestova.ts'
import { signIn } from './sign-in.ts'

let kestova: Kestova
beforeAll(async () => {
  kestova = await startKestova()
  await signIn(kestova)
})
afterAll(() => kestova?.stop())

test('a playlist keeps the order set with the keys, and is created only once, even if answers get lost', async () => {
  const { page, serviceUrl } = kestova
  // Gives the history an entry before the create page. The end of the test goes back and expects
  // to land here instead of on the form.
  await page.goto('http://kestova.localhost/feed')
  await page.goto('http://kestova.localhost/playlists/create')
  for (const name of ['Saltmere', 'Emberwake', 'Longnight']) {
    await page.getByRole('button', { name: `${name}, not picked` }).click()
  }
  // Longnight was picked third, so two presses take it to the top: Longnight, Saltmere, Emberwake.
  // The second press goes to whatever has the focus, so the handle must keep it after the first
  // move.
  await page.getByRole('button', { name: 'Move Longnight' }).press('ArrowUp')
  await page.keyboard.press('ArrowUp')
  await page.getByRole('textbox', { name: 'Name' }).fill('Cold to warm')

  // The first disturbance loses the answer to the creation, the second refuses the saving of the
  // games. So the playlist can exist before the page has finished with it, and saving again must
  // go on with that same one.
  await kestova.control('disturb', { route: 'POST /api/playlists', cutOff: true })
  await kestova.control('disturb', { route: 'PATCH /api/playlists/:playlistId/items', status: 500 })
  await page.getByRole('button', { name: 'Create playlist' }).click()
  await page.getByRole('dialog', { name: 'Edit playlist' }).getByRole('button', { name: 'Save changes' }).click()
  await page.waitForURL(({ pathname }) => /^\/playlists\/(?!create)/.test(pathname))
  await expect.poll(() => page.locator('main').innerText()).toMatch(/Longnight[^]*Saltmere[^]*Emberwake/)
  const all = (await (await fetch(`${serviceUrl}/api/playlists?size=100`)).json()) as Playlist[]
  expect(all.filter(({ title }) => title === 'Cold to warm')).toHaveLength(1)

  await page.goBack({ waitUntil: 'commit' })
  await page.waitForURL('**/feed', { waitUntil: 'commit' })
})

test('a long playlist loads its games bit by bit, and a private one is shown to its owner alone', async () => {
  const { page, serviceUrl } = kestova
  await page.setViewportSize({ width: 1280, height: 800 })
  await page.goto('http://kestova.localhost/playlists/playlist-10')
  const games = page.getByTestId('playlist-game')
  await games.first().waitFor()
  // The 25 games come as 10, 10 and 5. Each scroll waits for its count, because it is what asks
  // for the next ones.
  for (const shown of [10, 20, 25]) {
    await expect.poll(() => games.count()).toBe(shown)
    await games.last().scrollIntoViewIfNeeded()
    await page.mouse.wheel(0, 100)
  }

  await page.getByRole('button', { name: 'Open menu' }).click()
  await page.getByRole('menuitem', { name: 'Edit' }).click()
  await page.getByRole('radio', { name: 'Private' }).click()
  await page.getByRole('button', { name: 'Save changes' }).click()
  await page.getByText('Changes saved').waitFor()
  const elsewhere = await page.context().browser()?.newContext() // signed out
  const visitor = await elsewhere?.newPage()
  await visitor?.goto(`${serviceUrl}/playlists/playlist-10`)
  await visitor?.getByRole('heading', { name: 'This playlist is private' }).waitFor()
})

test('Kestova asks about an unfinished playlist before it ends, however it is closed', async () => {
  const { page } = kestova
  await page.goto('http://kestova.localhost/playlists/create')
  await page.getByRole('textbox', { name: 'Name' }).fill('Half made')
  const question = page.getByRole('dialog', { name: 'Discard this playlist?' })
  await page.evaluate(() => electronAPI.windowControls.close())
  await question.getByRole('button', { name: 'Keep editing' }).click()
  await kestova.pressTray('Quit Kestova')
  await question.getByRole('button', { name: 'Discard' }).click()
  // `view()` is rejected once the program no longer answers, and that counts as ended.
  const isRunning = () =>
    kestova.view().then(
      () => true,
      () => false,
    )
  await expect.poll(isRunning).toBe(false)
})
