/*
 * Plays a sample game against the program, takes five clips with a key and checks the dialog that
 * follows the game's end. The game runs on the test desktop, so that is started before the program
 * and closed after it.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { startTestDesktop, type TestDesktop } from '../desktop/platform/test/test-desktop.ts'
import { passFirstVisits } from './first-visit.ts'
import { type Kestova, startKestova } from './kestova.ts'

const CLIPS = 5

let desktop: TestDesktop
let kestova: Kestova

beforeAll(async () => {
  desktop = await startTestDesktop()
  kestova = await startKestova({
    prepare(home) {
      mkdirSync(join(home, 'user-data'))
      // Automatic clips are off, so that the count rises only by the key presses below.
      const settings = { version: 4, autoClipEnabled: false, recordMicrophoneAudio: false }
      writeFileSync(join(home, 'user-data', 'kestova-desktop-settings.json'), JSON.stringify(settings))
    },
  })
  await passFirstVisits(kestova.page)
  await kestova.page.goto('http://kestova.localhost/content')
})
afterAll(async () => {
  await kestova?.stop()
  await desktop?.close()
})

/**
 * Tries again until the result is truthy, but an error thrown by `find` ends the wait at once.
 */
const eventually = <T>(find: () => T | Promise<T>) => vi.waitUntil(find, { timeout: 90_000, interval: 200 })

test('after a game with five clips, the player is offered a look back, once', async () => {
  const { page } = kestova
  const game = desktop.run(process.execPath, '--import', 'tsx', 'desktop/platform/sample-game/sample-game.ts')
  await eventually(() => page.evaluate(() => electronAPI.getArmedGame()))
  for (let taken = 1; taken <= CLIPS; taken++) {
    await new Promise((play) => setTimeout(play, 2000))
    execFileSync('xdotool', ['key', '--delay', '80', 'F7'])
    // Waiting for the exact count keeps two presses from running together. One clip too many would
    // make this time out.
    await eventually(async () => (await page.evaluate(() => electronAPI.media.getClips())).length === taken)
  }
  const review = page.getByRole('dialog', { name: 'Session review' })
  expect(await review.count()).toBe(0)

  game.kill()
  await review.getByText('You took 5 clips.').waitFor({ timeout: 60_000 })
  expect(await review.getByRole('button', { name: /^Open / }).count()).toBe(3)
  // Three clips have a button of their own, and this one stands for the rest: 5 - 3 = 2.
  expect(await review.getByRole('button', { name: 'See all 5 clips' }).textContent()).toContain('+2')

  await page.reload()
  await page.getByRole('navigation').first().waitFor()
  // The review was already handed out once, so the reloaded page gets nothing to show.
  expect(await page.evaluate(() => electronAPI.takeSessionReview())).toBeFalsy()
  expect(await review.count()).toBe(0)
})
