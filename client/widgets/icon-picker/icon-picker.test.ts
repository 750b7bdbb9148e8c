/*
 * Compares the icon catalogue with the shared list of icon paths, then mounts the picker to check
 * its pages of icons and its keyboard focus. The picker is found by roles and by the order of its
 * buttons, so a change to either breaks these tests.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { STYLE_PACK_ICON_PATHS } from '../../../shared/style-packs/icons.js'
import { testI18n } from '../../test/i18n.ts'
import { findIcons, ICON_GROUPS, iconCatalogue } from './icon-catalogue.ts'
import IconPicker from './KestovaIconPicker.vue'

test('every icon that a template may show can be found, in a suitable group', () => {
  expect(iconCatalogue.map(({ name }) => name).toSorted()).toEqual(Object.keys(STYLE_PACK_ICON_PATHS).toSorted())
  const groups = ICON_GROUPS.map((group) => findIcons(iconCatalogue, '', group).length)
  expect(Math.min(...groups)).toBeGreaterThan(50)
  // The search trims the query, ignores capitals and splits at any run of spaces, so this looks
  // for "arrow" and "up".
  expect(findIcons(iconCatalogue, ' ARROW  Up ', 'arrows').map(({ name }) => name)).toContain('tabler-arrow-big-up')
  expect(findIcons(iconCatalogue, 'award', 'gaming').map(({ name }) => name)).toContain('tabler-trophy')
})

test('the chosen icon is first, and more icons are shown on demand until another group is opened', async () => {
  const picker = mount(IconPicker, {
    props: { modelValue: 'tabler-zoom-in', label: 'Icon' },
    global: { plugins: [testI18n()] },
  })
  const icons = () => picker.findAll('[role="radio"]')
  expect([icons().length, icons()[0]?.attributes('aria-label')]).toEqual([96, 'zoom in'])
  // The last button shows more icons: a second 96 join the first, which makes 192.
  await picker.findAll('button').at(-1)?.trigger('click')
  expect(icons()).toHaveLength(192)
  await picker.findAll('[role="tab"]')[1]?.trigger('click')
  expect(icons()).toHaveLength(96)
})

test('Tab stops only once at the icons, arrow keys move between them, and choosing one moves none', async () => {
  // Attached to the document, because an element outside it can't get the focus.
  const picker = mount(IconPicker, {
    props: { modelValue: 'tabler-zoom-in', label: 'Icon' },
    global: { plugins: [testI18n()] },
    attachTo: document.body,
  })
  const [first, second] = picker.findAll<HTMLElement>('[role="radio"]')
  first?.element.focus()
  await first?.trigger('keydown', { key: 'ArrowRight' })
  expect(document.activeElement).toBe(second?.element)
  await second?.trigger('click')
  const [[chosen] = []] = picker.emitted<[string]>('update:modelValue') ?? []
  await picker.setProps({ modelValue: chosen ?? '' })
  const stops = picker.findAll('[role="radio"][tabindex="0"]')
  expect(stops.map(({ element }) => element)).toEqual([second?.element])
  // A newly mounted picker puts the chosen icon first, but choosing one in an open picker must
  // leave it in its place.
  expect(picker.findAll('[role="radio"]')[1]?.element).toBe(second?.element)
})
