/*
 * Types an opacity, confirms it with Enter, and compares the text then shown with the opacity in
 * the first `update` event.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { testI18n } from '../../test/i18n.ts'
import KestovaColorPopover from '../KestovaColorPopover.vue'

// Too high a number ends at 100 %, and text without a number brings back the current 50 % without
// an event.
test.each([
  ['150%', '100%', 1],
  ['29', '29%', 0.29],
  ['x', '50%', undefined],
])('opacity typed as "%s" is shown as %s', async (typed, shown, committed) => {
  const popover = mount(KestovaColorPopover, {
    props: { color: '#2CDDB9', opacity: 0.5 },
    global: { plugins: [testI18n()] },
  })
  const field = popover.get<HTMLInputElement>('[aria-label="Opacity"]')
  await field.setValue(typed)
  await field.trigger('keydown', { key: 'Enter' })
  expect([field.element.value, popover.emitted('update')?.[0]?.[1]]).toEqual([shown, committed])
})
