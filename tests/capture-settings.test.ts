/*
 * Changes the recording settings and the clip key in the settings sheet, and checks them against
 * the settings file, the controls and a saved clip. `stored` reads the file anew at each call, so
 * a poll sees a change once the program has written it. The tests share one desktop, one program
 * and the settings left by the test before, which is why each begins by choosing its quality. Keys
 * are pressed with `xdotool`, so they come from the desktop and not from the page.
 */
import { execFileSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { findMediaTool } from '../desktop/media/tool/media-tool.ts'
import { probeStreams, videoSize } from '../desktop/media/tool/probe-streams.ts'
import { startTestDesktop, type TestDesktop } from '../desktop/platform/test/test-desktop.ts'
import type { LibraryClip } from '../shared/records/library.ts'
import { type Kestova, startKestova } from './kestova.ts'

let desktop: TestDesktop
let kestova: Kestova

beforeAll(async () => {
  desktop = await startTestDesktop()
  kestova = await startKestova()
})
// Ends in the reverse order of the start, so the program has its desktop until it stops. The `?.`
// covers a set-up that failed halfway.
afterAll(async () => {
  await kestova?.stop()
  await desktop?.close()
})

/**
 * Tries every 200 ms for up to 90 seconds and gives the first truthy result, so `find` returns
 * null or false to go on waiting.
 */
const eventually = <T>(find: () => T | Promise<T>) => vi.waitUntil(find, { timeout: 90_000, interval: 200 })
const stored = () =>
  JSON.parse(readFileSync(join(kestova.userData, 'kestova-desktop-settings.json'), 'utf8')) as Record<string, unknown>

const press = (...keys: string[]) => execFileSync('xdotool', keys)

async function openSettings(section: string) {
  const { page } = kestova
  const sheet = page.getByRole('dialog', { name: 'Desktop Settings' })
  // The sheet may still be open from an earlier step; then only the section is changed.
  if (!(await sheet.isVisible())) await page.getByRole('button', { name: 'Settings', exact: true }).click()
  await sheet.getByRole('button', { name: section, exact: true }).click()
  return sheet
}

async function chooseQuality(captureHeight: number) {
  const sheet = await openSettings('Capture & clips')
  await sheet.getByRole('button', { name: /^Clip quality:/ }).click()
  await kestova.page.getByRole('option', { name: `${captureHeight}p` }).click()
  // Returns only after the file holds the new height, so a caller may take a snapshot with
  // `stored` at once.
  await expect.poll(stored).toMatchObject({ captureHeight })
  return sheet
}

test('a longer clip and a finer picture are kept after a restart', async () => {
  const sheet = await chooseQuality(1080)
  await sheet.getByRole('radio', { name: '2m' }).click()
  await expect.poll(stored).toMatchObject({ clipLengthSeconds: 120 })

  await kestova.restart()
  // Read from the controls this time, which shows that the program has loaded the file and not
  // just written it.
  const again = await openSettings('Capture & clips')
  await expect.poll(() => again.getByRole('radio', { name: '2m' }).isChecked()).toBe(true)
  await again.getByRole('button', { name: 'Clip quality: 1080p' }).waitFor()
})

test('without clipping, only the session review can be changed; clipping brings back all settings', async () => {
  const sheet = await chooseQuality(480)
  const settings = stored()
  const usable = async () => {
    const rows = sheet.locator('label:not(.sr-only)')
    const controls = sheet.locator('[role=switch]:enabled, [role=radio]:enabled, [aria-haspopup=listbox]:enabled')
    // Counts the rows whether usable or not: with clipping off, the settings must still be shown,
    // only disabled.
    expect(await rows.count()).toBeGreaterThan(8)
    return controls.evaluateAll((all) => all.map((each) => (each as HTMLButtonElement).labels?.[0]?.textContent.trim()))
  }
  const before = await usable()
  const clipping = sheet.getByRole('switch', { name: 'Clipping', exact: true })
  await clipping.click()
  await expect.poll(usable).toEqual(['Clipping', 'Session review'])
  await clipping.click()
  await expect.poll(usable).toEqual(before)
  // Switching off and on again may leave no trace but the switch itself, which the file need not
  // have named before.
  expect(stored()).toEqual({ ...settings, clippingEnabled: true })
})

test('a new clip key is checked and stored, and saves a clip of the chosen quality', async () => {
  await chooseQuality(480)
  desktop.run(process.execPath, '--import', 'tsx', 'desktop/platform/sample-game/sample-game.ts')
  const sheet = await openSettings('Hotkeys')
  await sheet.getByRole('button', { name: 'Clip hotkey Rebind' }).click()
  // A modifier alone is not yet a hotkey. Ctrl is released again, the sheet goes on waiting, and
  // F6 is then judged without Ctrl.
  press('key', 'ctrl')
  press('key', 'F6')
  await sheet.getByText('F6 is already bound').waitFor()
  expect(await sheet.getByRole('button', { name: 'Apply' }).isDisabled()).toBe(true)
  await sheet.getByRole('button', { name: 'Try again' }).click()
  press('key', 'ctrl+F8')
  await sheet.getByRole('button', { name: 'Apply' }).click()
  // The button goes away once the new key is accepted.
  await expect.poll(() => sheet.getByRole('button', { name: 'Apply' }).count()).toBe(0)
  await kestova.page.getByRole('banner').getByText('Ctrl+F8').waitFor()
  await sheet.getByRole('button', { name: 'Close' }).click()

  // The key is pressed only when the program has a game to record.
  await eventually(() => kestova.page.evaluate(() => electronAPI.getArmedGame()))
  press('key', '--delay', '80', 'ctrl+F8')
  const clip = (await eventually(async () => {
    const [found] = await kestova.page.evaluate(() => electronAPI.media.getClips())
    // A clip is listed while it is still being processed; its file is probed only after that.
    return found && !found.processing && found
  })) as LibraryClip
  const probe = await probeStreams(findMediaTool() ?? 'ffmpeg', clip.filePath)
  expect(probe && videoSize(probe)?.height).toBe(480)
})
