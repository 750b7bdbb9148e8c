/*
 * Compares what dress-windows.mjs saw on a real screen with what a player should see. That script
 * runs under Node for Windows and prints JSON. One run before the tests serves the banner and the
 * main window, while the small window gets a run of its own for each screen scale.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { runOnOwnDesktop, scaleScreen } from './wine.ts'

let seen: Record<'banner' | 'main', unknown>
beforeAll(async () => {
  const printed = await runOnOwnDesktop('dress-windows.mjs')
  // Anything but an object is the script's own error text. Throwing it as it is tells more than a
  // failed parse would.
  if (!printed.startsWith('{')) throw new Error(printed)
  seen = JSON.parse(printed) as typeof seen
})

test('a banner covers a full-screen game, which keeps the keyboard and the pointer', () => {
  const game = ['game', 'game', 'game', 'game']
  expect(seen.banner).toEqual({
    before: game,
    during: ['banner', 'banner', 'game', 'game'], // two points inside its shape, two just outside
    after: game,
    keyboard: 'game',
    pointer: 'game',
    listed: false,
  })
})

test('a window without a title bar can be moved, sized, maximised and minimised', () => {
  expect(seen.main).toEqual({
    hasTitleBar: false,
    shown: [null, 'page'], // the browser draws its own title here, and the page below
    canBeSized: true,
    moved: [30, 20, 30, 20],
    sized: [0, 0, 40, 10],
    maximized: true,
    restored: true,
    listed: true,
    keyboard: 'page_/main',
    hidden: true,
    listedAgain: true,
    full: true,
  })
})

// The scale belongs to the session and not to a single run, so it is put back for the flows that
// follow.
afterAll(() => scaleScreen(100))

test.each([100, 125, 150, 175, 200])('a small window is whole on a screen enlarged to %d percent', async (percent) => {
  await scaleScreen(percent)
  // The script works out the scale from the window's dots per inch, so 125 percent must come back
  // as 1.25. This proves that the setting took effect before the four corners count.
  expect(JSON.parse(await runOnOwnDesktop('dress-windows.mjs', 'small'))).toEqual({
    scale: percent / 100,
    seen: ['page', 'page', 'page', 'page'],
  })
})
