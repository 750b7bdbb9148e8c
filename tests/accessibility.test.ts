import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import axe, { type AxeResults } from 'axe-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { makeClip } from '../desktop/media/test/clips.ts'
import { type Kestova, startKestova } from './kestova.ts'
import { signIn } from './sign-in.ts'

let kestova: Kestova
beforeAll(async () => {
  kestova = await startKestova({
    prepare(home) {
      const folder = join(home, 'Videos', 'Kestova', 'Clips')
      mkdirSync(folder, { recursive: true })
      makeClip(join(folder, 'kestova-clip-1700000000000.mp4'), { colors: ['red', 'blue'] })
    },
  })
  await kestova.page.evaluate(async () => {
    localStorage.setItem('kestova.preview.tourSeen', '1')
    localStorage.setItem('kestova.content.tourSeen', '1')
    await electronAPI.media.setConsent(false)
  })
  await signIn(kestova)
  const { page } = kestova
  await page.getByRole('dialog', { name: "What's new" }).getByRole('button').click()
  await page.goto('http://kestova.localhost/content')
  await page.getByRole('dialog', { name: 'Cloud settings' }).getByRole('button', { name: 'Save' }).click()
})
afterAll(() => kestova?.stop())

/** Each fault with the elements that have it. */
async function findFaults() {
  const { violations } = await kestova.page.evaluate<AxeResults>(`${axe.source}; axe.run()`)
  return violations.map(({ id, nodes }) => [id, ...nodes.map(({ html }) => html)])
}

test.each([1280, 390])('pages can be used with a screen reader, %i pixels wide', async (width) => {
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

  await page.goto('http://kestova.localhost/dashboard')
  await page.getByRole('button', { name: 'Sign Out' }).waitFor()
  expect(await findFaults()).toEqual([])
  await page.evaluate(() => window.dispatchEvent(new Event('kestova:open-desktop-settings')))
  await page.getByRole('switch').first().waitFor()
  expect(await findFaults()).toEqual([])
})
