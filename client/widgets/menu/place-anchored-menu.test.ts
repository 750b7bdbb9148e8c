/*
 * Checks the numbers that `placeAnchoredMenu` returns for a trigger 36 pixels high in a window of
 * fixed height.
 */
import { expect, test, vi } from 'vitest'
import { placeAnchoredMenu } from './place-anchored-menu.ts'

const button = (top: number, left: number) => ({ top, bottom: top + 36, left, right: left + 100 })

// In the first case, the menu starts at 136 + 4 = 140, which leaves 600 - 140 - 8 = 452. With the
// button at 500, only 52 remain below, so the menu ends 4 above it: 500 - 300 - 4 = 196.
test.each([
  ['below, at the end', button(100, 500), { width: 200, height: 300 }, { x: 400, y: 140, maxHeight: 452 }],
  [
    'below, at the start',
    button(100, 500),
    { width: 200, height: 300, align: 'start' },
    { x: 500, y: 140, maxHeight: 452 },
  ],
  ['above when it fits better', button(500, 500), { width: 200, height: 300 }, { x: 400, y: 196, maxHeight: 300 }],
  [
    'above and cut when it fits nowhere',
    button(400, 500),
    { width: 200, height: 900 },
    { x: 400, y: 8, maxHeight: 388 },
  ],
  ['inside the left edge', button(100, 0), { width: 200, height: 300 }, { x: 8, y: 140, maxHeight: 452 }],
] as const)('%s', (_, anchor, size, place) => {
  vi.stubGlobal('visualViewport', null)
  vi.stubGlobal('innerWidth', 800)
  vi.stubGlobal('innerHeight', 600)
  expect(placeAnchoredMenu(anchor, size)).toEqual(place)
})

test('a menu above its trigger stays below the title bar', () => {
  vi.stubGlobal('visualViewport', null)
  vi.stubGlobal('innerHeight', 600)
  const { style } = document.documentElement
  style.setProperty('--app-topbar-height', '44px')
  // The upper limit is 44 + 8 = 52, which leaves 400 - 4 - 52 = 344 above the trigger.
  expect(placeAnchoredMenu(button(400, 500), { width: 200, height: 900 })).toMatchObject({ y: 52, maxHeight: 344 })
  style.removeProperty('--app-topbar-height')
})
