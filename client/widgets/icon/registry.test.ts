/*
 * Checks the names in the icon registry and their order, the fallback for unknown names, the steps
 * of the pixel sizes, and an icon that is drawn only after its library has loaded.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import LibraryIcon from '../LibraryIcon.vue'
import { snapPixelSize } from './pixel-icons.ts'
import { pixelDrawings, PIXEL_ICON_NAMES } from './pixel-drawings.ts'
import { resolveIcon, useIconRegistry } from './registry.ts'

test('the registry contains every icon name that records and texts may use', () => {
  const names = useIconRegistry().getIconNames()
  expect(names).toHaveLength(395)
  // These are the seams of the list: 353 Tabler icons come before the first pixel icon, and more
  // Tabler icons end it.
  expect([names[0], names[353], names.at(-1)]).toEqual(['tabler-compass', 'pixel-gamepad', 'tabler-steering-wheel'])
  expect(PIXEL_ICON_NAMES.filter((name) => !pixelDrawings[name]?.length)).toEqual([])
})

test('an unknown icon name shows a person', () => {
  const person = useIconRegistry().getIcon('tabler-user')
  // "heart" is unknown because the names in the registry begin with `tabler-` or `pixel-`.
  expect([resolveIcon('heart'), resolveIcon(''), resolveIcon(undefined)]).toEqual([person, person, person])
})

test.each([
  [16, 16],
  [19, 16],
  [23.9, 20],
  [31, 24],
  [47, 40],
])('blocks are drawn on whole pixels: size %d becomes %d', (wanted, size) => {
  expect(snapPixelSize(wanted)).toBe(size)
})

test('an icon from the library is drawn once the library has loaded', async () => {
  const icon = mount(LibraryIcon, { props: { name: 'tabler-box', size: 32 } })
  await vi.waitFor(() => expect(icon.findAll('path')).toHaveLength(4))
  expect(icon.attributes()).toMatchObject({ width: '32', viewBox: '0 0 24 24', stroke: 'currentColor' })
})
