/*
 * Types and picks dates in the mounted field and checks the day it reports, the text it shows and
 * where the focus goes. show mounts the field and returns the ref that receives its updates as
 * year, month and day, or as an empty string when there is no valid date. The format is a ref too,
 * so that a test can change it while the field is mounted.
 */
import { mount } from '@vue/test-utils'
import { afterEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h, ref } from 'vue'
import '../style.css'
import type { DayFormat } from '../core/time/day.ts'
import { testI18n } from '../test/i18n.ts'
import KestovaDateField from './KestovaDateField.vue'

let unmount = () => {}
afterEach(() => unmount())

function show(day: string, format = ref<DayFormat>('MM/DD/YYYY')) {
  const value = ref(day)
  const render = () =>
    h(KestovaDateField, {
      label: 'Birthday',
      format: format.value,
      first: '1906-06-15',
      last: '2013-06-15',
      modelValue: value.value,
      'onUpdate:modelValue': (next: string) => (value.value = next),
    })
  const shown = mount({ render }, { attachTo: document.body, global: { plugins: [testI18n()] } })
  unmount = () => shown.unmount()
  return value
}
const field = () => page.getByRole('textbox', { name: 'Birthday' })

test.each([
  ['3/4/1994', '1994-03-04', '03/04/1994', ''],
  ['03041994', '1994-03-04', '03/04/1994', ''],
  ['02/30/1994', '', '02/30/1994', 'That date does not exist. Check the month and day.'],
  ['06/16/2013', '', '06/16/2013', 'Choose a date between June 15, 1906 and June 15, 2013.'],
  ['', '', '', ''],
])('"%s" is read as "%s"', async (typed, day, text, problem) => {
  const value = show('1990-01-01')
  await expect.element(field()).toHaveValue('01/01/1990')
  await userEvent.fill(field(), typed)
  expect(value.value).toBe(day)
  // Even a wrong date isn't marked as such while the player is still in the field. The text is
  // rewritten and the problem described only after the Tab below.
  await expect.element(field()).toBeValid()
  await userEvent.tab()
  await expect.element(field()).toHaveValue(text)
  await expect.element(field()).toHaveAccessibleDescription(problem)
})

test('a date is written anew when the player changes the language', async () => {
  const format = ref<DayFormat>('MM/DD/YYYY')
  show('1994-02-28', format)
  await expect.element(field()).toHaveValue('02/28/1994')
  format.value = 'YYYY/MM/DD'
  await expect.element(field()).toHaveValue('1994/02/28')
})

test('the calendar opens on the last day allowed, and can be used by keyboard alone', async () => {
  await page.viewport(800, 600)
  const value = show('')
  // The first Tab reaches the text field, the second one the button that opens the calendar.
  await userEvent.keyboard('{Tab}{Tab}{Enter}')
  await expect.element(page.getByRole('button', { name: 'Saturday, June 15, 2013' })).toHaveFocus()
  await userEvent.keyboard('{ArrowRight}') // beyond the last day allowed
  // Starts from June 15, since the step to the right had no effect. Three months back is March 15,
  // and three weeks before that is February 22.
  await userEvent.keyboard('{PageUp}{PageUp}{PageUp}{ArrowUp}{ArrowUp}{ArrowUp}')
  await expect.element(page.getByRole('button', { name: 'Friday, February 22, 2013' })).toHaveFocus()
  await userEvent.selectOptions(page.getByRole('combobox', { name: 'Year' }), '1994')
  await userEvent.click(page.getByRole('button', { name: 'Monday, February 28, 1994' }))
  expect(value.value).toBe('1994-02-28')
  // After a choice, the focus is back on the button, whose name now includes the chosen day.
  await expect.element(page.getByRole('button', { name: 'Open calendar, February 28, 1994' })).toHaveFocus()
})
