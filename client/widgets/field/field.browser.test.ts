/*
 * Mounts each kind of field in a form, refuses its value and checks what assistive technology is
 * told and where the focus lands. The error is set only after mounting, and focusWrongField waits
 * for it to be rendered before it looks for a field to focus. A second test covers the third state
 * of the checkbox.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { type Component, h, ref } from 'vue'
import '../../style.css'
import { testI18n } from '../../test/i18n.ts'
import KestovaCheckbox from '../KestovaCheckbox.vue'
import KestovaColorField from '../KestovaColorField.vue'
import KestovaSegmented from '../KestovaSegmented.vue'
import KestovaSelect from '../KestovaSelect.vue'
import KestovaSlider from '../KestovaSlider.vue'
import KestovaTextField from '../KestovaTextField.vue'
import { focusWrongField } from './focus-wrong-field.ts'

const options = [{ value: 'all', label: 'All' }]

// The buttons have their current value in their name, while the other controls are named by the
// label alone.
test.each<[role: 'textbox' | 'button' | 'radiogroup' | 'slider', name: string, control: Component, props: object]>([
  ['textbox', 'Size', KestovaTextField, { modelValue: '' }],
  ['button', 'Size: All', KestovaSelect, { modelValue: 'all', options }],
  ['button', 'Size: FFFFFF', KestovaColorField, { modelValue: '#FFFFFF' }],
  ['radiogroup', 'Size', KestovaSegmented, { modelValue: 'all', options }],
  ['slider', 'Size', KestovaSlider, { modelValue: 5 }],
])('a refused %s keeps its name and id, says why, and gets the focus', async (role, name, control, props) => {
  // The field under test stands between one without an error and one with the same error, so the
  // focus must skip the first and stop before the last.
  const error = ref<string>()
  const render = () =>
    h('form', [
      h(KestovaTextField, { label: 'Title', modelValue: '' }),
      h(control, { ...props, id: 'size', label: 'Size', showLabel: true, error: error.value }),
      h(KestovaTextField, { label: 'Place', modelValue: '', error: error.value }),
    ])
  const shown = mount({ render }, { attachTo: document.body, global: { plugins: [testI18n()] } })
  error.value = 'Too large'
  await focusWrongField(shown.element as HTMLElement)

  const field = page.getByRole(role, { name, exact: true })
  await expect.element(field).toHaveAttribute('id', 'size')
  await expect.element(field).toHaveAccessibleDescription('Too large')
  // True for the control itself as well as for something inside it, such as an option of the radio
  // group.
  expect(field.element().contains(document.activeElement)).toBe(true)
  // Takes the form away before the next case, which looks for the same label again.
  shown.unmount()
})

test('a partly selected checkbox selects all when it is pressed', async () => {
  const checked = ref<boolean | 'some'>('some')
  const render = () =>
    h(KestovaCheckbox, { modelValue: checked.value, 'onUpdate:modelValue': (is) => (checked.value = is) }, () => 'All')
  const shown = mount({ render }, { attachTo: document.body })
  const box = page.getByRole('checkbox', { name: 'All' })
  await expect.element(box).toHaveAttribute('aria-checked', 'mixed')
  // A press on the mixed state must give true, not false, so nothing that was selected is lost.
  await box.click()
  expect(checked.value).toBe(true)
  shown.unmount()
})
