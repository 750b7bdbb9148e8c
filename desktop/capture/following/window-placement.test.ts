/*
 * Tests the two halves of the placement apart: the pure plan, which turns one situation into new
 * bounds, and the controller, which decides from poll to poll when to place. The screens stand
 * side by side, each 1000 wide, so an x coordinate shows which one a window is on.
 */
import { expect, test } from 'vitest'
import type { Display, Rectangle } from '../../runtime/runtime.ts'
import type { ForegroundWindow } from './game-monitor.ts'
import { createPlacementController, type Origin, planPlacement } from './window-placement.ts'

const display = (name: string, x: number, primary = false): Display => {
  const bounds = { x, y: 0, width: 1000, height: 600 }
  // The work area is 40 lower than the screen, which shows that a window is fitted into it and not
  // into the full bounds.
  return { id: name, name, bounds, workArea: { ...bounds, height: 560 }, primary, scaleFactor: 1 }
}
const left = display('left', 0, true)
const middle = display('middle', 1000)
const right = display('right', 2000)
const on = ({ name, bounds }: Display): Origin => ({ device: name, left: bounds.x, top: bounds.y })
/**
 * Higher than any work area here: on another screen 700 shrinks to 560 and y becomes 0, while the
 * width of 800 fits.
 */
const window: Rectangle = { x: 100, y: 50, width: 800, height: 700 }
const usual = {
  inGame: true,
  movable: true,
  displays: [left, middle],
  origin: on(left),
  bounds: window,
  remembered: undefined,
}

// Only the bounds are compared. A window that is already elsewhere, or whose old screen has gone,
// gets none, though its plan still shows and raises it.
test.each([
  ['moves off the game, fitted into the other screen', usual, { x: 1100, y: 0, width: 800, height: 560 }],
  [
    'prefers a screen that is not the primary one',
    { ...usual, displays: [left, middle, right], origin: on(middle), bounds: { ...window, x: 1100 } },
    { x: 2100, y: 0, width: 800, height: 560 },
  ],
  [
    'takes the primary screen when it is the only one left',
    { ...usual, origin: on(middle), bounds: { ...window, x: 1100 } },
    { x: 100, y: 0, width: 800, height: 560 },
  ],
  [
    'finds a scaled screen by its name',
    { ...usual, origin: { device: 'left', left: -5000, top: 0 } },
    { x: 1100, y: 0, width: 800, height: 560 },
  ],
  ['stays with one screen', { ...usual, displays: [left] }, undefined],
  ['stays when maximised', { ...usual, movable: false }, undefined],
  ['stays when it is already elsewhere', { ...usual, bounds: { ...window, x: 1100 } }, undefined],
  ['goes back after the game', { ...usual, inGame: false, remembered: { bounds: window } }, window],
  [
    'does not go back to a screen that has gone',
    { ...usual, inGame: false, remembered: { bounds: { ...window, x: 5000 } } },
    undefined,
  ],
])('the window %s', (_, situation, bounds) => expect(planPlacement(situation).bounds).toEqual(bounds))

test('moves at once, and later only when the game stays on its new screen', async () => {
  const placed: string[] = []
  // Read anew at each `locate`, so a new value moves the game before the next poll.
  let game = on(left)
  const controller = createPlacementController({
    canPlace: async () => true,
    locate: async () => game,
    place: async ({ device }) => void placed.push(device),
  })
  const poll = () => controller.poll({ processName: 'game.exe', title: '', isGame: true } satisfies ForegroundWindow)

  // Each poll is awaited, because one that overlaps another returns without counting.
  await poll()
  game = on(right)
  await poll()
  expect(placed).toEqual(['left'])
  await poll()
  // The poll before this one was the second on the right screen and moved the window. This one
  // finds the same screen and must not place it again.
  await poll()
  expect(placed).toEqual(['left', 'right'])
})
