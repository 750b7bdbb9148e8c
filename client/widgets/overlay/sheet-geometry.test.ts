/*
 * Checks where a released sheet comes to rest, or whether it closes, by overriding single values
 * of one common release.
 */
import { expect, test } from 'vitest'
import { resolveDrawerRelease } from './sheet-geometry.ts'

// A sheet of 760 px on a screen of 800 px. When half open, it is 280 px lower than when fully open.
const release = {
  offset: 280,
  velocity: 0,
  startDetent: 'half',
  detents: ['half', 'full'],
  geometry: { sheetHeight: 760, viewportHeight: 800 },
  dismissable: true,
} as const

// Half open is at 760 - 0.6 * 800 = 280, so slow releases switch between full and half around 140.
// Closing starts beyond 280 + 0.7 * (760 - 280) = 616, hence 615 and 617.
test.each([
  ['slow, nearer to half', { offset: 150 }, 'half'],
  ['slow, nearer to full', { offset: 130 }, 'full'],
  ['flung up', { velocity: -0.5 }, 'full'],
  ['flung down from full', { startDetent: 'full', offset: 20, velocity: 0.6 }, 'half'],
  ['flung down from half', { velocity: 0.6 }, 'dismiss'],
  ['flung down from half, must stay', { velocity: 0.6, dismissable: false }, 'half'],
  ['let go with less than a third in sight', { offset: 617 }, 'dismiss'],
  ['let go with just enough in sight', { offset: 615 }, 'half'],
  ['only "full", flung down', { detents: ['full'], startDetent: 'full', velocity: 0.6 }, 'dismiss'],
] as const)('%s', (_, change, target) => {
  expect(resolveDrawerRelease({ ...release, ...change })).toBe(target)
})
