import { expect, test } from 'vitest'
import { snapPixelSize } from './pixel-icons.ts'
import { pixelDrawings, PIXEL_ICON_NAMES } from './pixel-drawings.ts'
import { resolveIcon, useIconRegistry } from './registry.ts'

test('the registry holds every name that records and catalogues may carry', () => {
  const names = useIconRegistry().getIconNames()
  expect(names).toHaveLength(395)
  expect([names[0], names[353], names.at(-1)]).toEqual(['tabler-compass', 'pixel-gamepad', 'tabler-steering-wheel'])
  expect(PIXEL_ICON_NAMES.filter((name) => !pixelDrawings[name]?.length)).toEqual([])
})

test('an unknown name shows a person', () => {
  const person = useIconRegistry().getIcon('tabler-user')
  expect([resolveIcon('heart'), resolveIcon(''), resolveIcon(undefined)]).toEqual([person, person, person])
})

test.each([
  [16, 16],
  [19, 16],
  [23.9, 20],
  [31, 24],
  [47, 40],
])('blocks land on whole pixels: %d becomes %d', (wanted, size) => {
  expect(snapPixelSize(wanted)).toBe(size)
})
