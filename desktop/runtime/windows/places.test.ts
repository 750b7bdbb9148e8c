/*
 * Checks that screens take over the names of their monitors, and that pixel corners become browser
 * points, on three monitors with different scales.
 */
import { expect, test } from 'vitest'
import type { Display } from '../runtime.ts'
import type { Monitor } from './desktop.ts'
import { cornerInPoints, namedAfter } from './places.ts'

const monitor = (name: string, left: number, width: number, height: number, scale: number): Monitor => {
  return { name, left, top: 0, width, height, scale }
}
const screen = (x: number, width: number, height: number, scaleFactor: number): Display => {
  const bounds = { x, y: 0, width, height }
  return { id: String(x), name: '', bounds, workArea: bounds, primary: x === 0, scaleFactor }
}

test('a place on a scaled screen is found in the points of the browser', () => {
  const monitors = [
    monitor('laptop', 0, 2880, 1800, 2),
    monitor('desk', 2880, 1920, 1080, 1),
    monitor('wall', -3840, 3840, 2160, 1.5),
  ]
  // The screens' names start empty, so the match rests on the order from left to right: wall,
  // laptop, desk.
  const screens = namedAfter(monitors, [
    screen(0, 1440, 900, 2),
    screen(1440, 1920, 1080, 1),
    screen(-2560, 2560, 1440, 1.5),
  ])
  expect(screens.map(({ name }) => name)).toEqual(['laptop', 'desk', 'wall'])
  const cornerOf = (left: number) => cornerInPoints({ left, top: 300, width: 600, height: 600 }, monitors, screens)
  // On the wall, x is -2560 + (-3000 + 3840) / 1.5 = -2000 and y is 300 / 1.5 = 200.
  expect([cornerOf(600), cornerOf(3000), cornerOf(-3000)]).toEqual([
    { x: 300, y: 150 },
    { x: 1560, y: 300 },
    { x: -2000, y: 200 },
  ])
})
