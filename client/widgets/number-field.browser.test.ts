/*
 * Types into a number field and presses its buttons in a real browser, then compares the bound
 * value and the field's text or attributes. `show` mounts the field and sets `unmount`, which runs
 * after each test.
 */
import { mount } from '@vue/test-utils'
import { afterEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h, ref } from 'vue'
import '../style.css'
import { testI18n } from '../test/i18n.ts'
import KestovaNumberField from './KestovaNumberField.vue'

let unmount = () => {}
afterEach(() => unmount())

function show(number: number, props: object, locale = 'en-US') {
  const value = ref(number)
  const render = () =>
    h(KestovaNumberField, {
      label: 'Players',
      min: 2,
      max: 150,
      ...props,
      modelValue: value.value,
      'onUpdate:modelValue': (next: number) => (value.value = next),
    })
  const i18n = testI18n()
  i18n.global.locale.value = locale as 'en-US'
  const shown = mount({ render }, { attachTo: document.body, global: { plugins: [i18n] } })
  unmount = () => shown.unmount()
  return value
}
const field = () => page.getByRole('spinbutton', { name: 'Players' })

// In German, the dot in "1.500" groups thousands, yet "7.5" is read as a decimal and rounded to 8.
// Without `clamped`, 1500 may exceed the maximum of 150, and unusable text brings back the 5.
test.each([
  ['250', { clamped: true }, 150, '150'],
  ['7.5', { clamped: true }, 8, '8'],
  ['', { clamped: true }, 2, '2'],
  ['1.500', {}, 1500, '1500'],
  ['-', {}, 5, '5'],
  ['', {}, 5, '5'],
  ['1e999', {}, 5, '5'],
  ['７，２５', { decimals: 1 }, 7.3, '7,3'],
])('"%s" typed with %o is %d after leaving the field', async (typed, props, expected, text) => {
  const value = show(5, props, 'de-DE')
  await userEvent.fill(field(), typed)
  // Typing alone doesn't change the value; leaving the field does.
  expect(value.value).toBe(5)
  await userEvent.tab()
  await expect.element(field()).toHaveValue(text)
  expect(value.value).toBe(expected)
})

test('steps start from the typed number, stay exact, and stop at the limit while the button is held', async () => {
  const value = show(0.1, { min: 0, max: 1, step: 0.2, decimals: 1, unit: '%' })
  await userEvent.click(field())
  await userEvent.keyboard('{ArrowUp}')
  // Plain addition would give 0.30000000000000004.
  expect(value.value).toBe(0.3)
  await expect.element(field()).toHaveAttribute('aria-valuetext', '0.3 %')

  await userEvent.fill(field(), '0.5')
  await userEvent.click(page.getByRole('button', { name: 'Players −' }))
  // Steps down from the typed 0.5. From the earlier 0.3, it would be 0.1.
  expect(value.value).toBe(0.3)

  const more = page.getByRole('button', { name: 'Players +' })
  // Holds the button for 900 ms, so that the step repeats. After 0.9, a full step would pass the
  // limit of 1.
  await userEvent.click(more, { delay: 900 })
  await expect.element(more).toBeDisabled()
  expect(value.value).toBe(1)
})
