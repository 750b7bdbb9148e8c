/*
 * Tries the searchable select and the chips in a real browser, since focus, scrolling and what is
 * in view depend on a real layout. Where a test chooses something, the parent keeps the choice in
 * a ref and hands it back as `modelValue`, so every key or click acts on the result of the one
 * before. Each test stores its own `unmount`, which runs after it even if it fails.
 */
import { mount } from '@vue/test-utils'
import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h, ref } from 'vue'
import '../style.css'
import { testI18n } from '../test/i18n.ts'
import KestovaChips from './KestovaChips.vue'
import KestovaModal from './KestovaModal.vue'
import KestovaSearchSelect from './KestovaSearchSelect.vue'

let unmount = () => {}
// The arrow function looks up `unmount` when the test is over; passing the variable itself would
// register the empty function for good.
afterEach(() => unmount())

const cities = ['München', 'Münster', 'San Sebastián', ...Array.from({ length: 997 }, (_, index) => `Town ${index}`)]
const options = cities.map((label) => ({ value: label, label }))
/**
 * Without `exact`, "Town 0" would also match by part of a name.
 */
const row = (name: string) => page.getByRole('option', { name, exact: true })

test.each([1280, 390])('several of a thousand options can be chosen in a dialog, %i px wide', async (width) => {
  await page.viewport(width, 800)
  const chosen = ref(['Town 996'])
  const isOpen = ref(true)
  const render = () =>
    h(
      KestovaModal,
      { visible: isOpen.value, 'onUpdate:visible': (next: boolean) => (isOpen.value = next), title: 'Servers' },
      () =>
        h(KestovaSearchSelect<string, { value: string; label: string }, string[]>, {
          label: 'City',
          options,
          max: 3,
          modelValue: chosen.value,
          'onUpdate:modelValue': (next: string[]) => (chosen.value = next),
        }),
    )
  // The usual stub for transitions stays in the page, where the dialog hides it from screen readers.
  const global = { plugins: [testI18n()], stubs: { transition: false } }
  const shown = mount({ render }, { attachTo: document.body, global })
  unmount = () => shown.unmount()

  await userEvent.click(page.getByRole('button', { name: 'City: Town 996' }))
  // The chosen town is the last of the thousand, so the list has to scroll to it on opening.
  await expect.element(row('Town 996')).toBeInViewport()
  const search = page.getByRole('combobox')
  // The words are in reverse order and lack the accent, yet Enter must take San Sebastián without
  // an arrow key first.
  await userEvent.fill(search, 'sebastian san')
  await userEvent.keyboard('{Enter}')
  await userEvent.fill(search, 'mun')
  await expect.element(row('Münster')).toBeVisible()
  // "mun" finds München and Münster. ArrowDown goes to Münster, which becomes the third and last
  // choice allowed; ArrowUp goes back to München, which is refused.
  await userEvent.keyboard('{ArrowDown}{Enter}{ArrowUp}{Enter}') // the second option exceeds the limit
  expect(chosen.value).toEqual(['Town 996', 'San Sebastián', 'Münster'])
  // At the limit, a chosen option can still be removed.
  await userEvent.click(row('Münster'))
  expect(chosen.value).toEqual(['Town 996', 'San Sebastián'])

  await userEvent.keyboard('{Escape}')
  // The button names the cities in the order of the options, although Town 996 was chosen first.
  await expect.element(page.getByRole('button', { name: 'City: San Sebastián, Town 996' })).toHaveFocus()
  // Escape closes only the list; the dialog around it has to stay open.
  expect(isOpen.value).toBe(true)
})

test('ten thousand options can be reached from either end without drawing them all', async () => {
  await page.viewport(1280, 800)
  const many = Array.from({ length: 10_000 }, (_, value) => ({ value, label: `Town ${value}` }))
  const render = () => h(KestovaSearchSelect, { label: 'City', options: many, modelValue: null })
  const shown = mount({ render }, { attachTo: document.body, global: { plugins: [testI18n()] } })
  unmount = () => shown.unmount()
  await userEvent.click(page.getByRole('button', { name: 'City' }))
  await expect.element(row('Town 0')).toBeInViewport()
  // ArrowUp on the first option wraps around to the last, and ArrowDown wraps back.
  await userEvent.keyboard('{ArrowUp}{ArrowDown}')
  await expect.element(row('Town 0')).toBeInViewport()
  await userEvent.keyboard('{ArrowUp}')
  await expect.element(row('Town 9999')).toBeInViewport()
  const list = page.getByRole('listbox').element()
  expect(list.querySelectorAll('[role=option]').length).toBeLessThan(300)

  // With all ten thousand rows laid out, 400 px would be close to Town 0. Here it is still among
  // the last towns, because the offset counts from the rows that are drawn.
  list.scrollTop = 400
  await expect.element(row('Town 9850')).toBeInTheDocument()
  await userEvent.hover(row('Town 9932'))
  await expect.element(row('Town 9931')).toBeInViewport()
})

test.each([
  ['one, which can be taken back', 'Kill', true, ['Clutch', null]],
  ['one, which stays', 'Kill', false, ['Clutch']],
  ['several', ['Kill'], false, [['Kill', 'Clutch'], ['Kill']]],
])('chips choose %s', async (_, first, clearable, choices) => {
  const chosen = ref<string | null | string[]>(first)
  const changed = vi.fn<(next: unknown) => void>()
  const render = () =>
    h(KestovaChips<string, { value: string; label: string }, string | null | string[]>, {
      label: 'Moment',
      options: ['Kill', 'Clutch'].map((label) => ({ value: label, label })),
      clearable,
      modelValue: chosen.value,
      'onUpdate:modelValue': (next) => {
        // The second Enter below depends on this: only if the new choice comes back as
        // `modelValue` can it count as a press on a chosen chip.
        chosen.value = next
        changed(next)
      },
    })
  const shown = mount({ render }, { attachTo: document.body })
  unmount = () => shown.unmount()
  await userEvent.keyboard('{Tab}{ArrowRight}{Enter}')
  await expect.element(page.getByRole('button', { name: 'Clutch' })).toHaveAttribute('aria-pressed', 'true')
  // Clutch is already chosen, so this takes it back if `clearable` is set, changes nothing if not,
  // and removes it from the list where several can be chosen.
  await userEvent.keyboard('{Enter}')
  expect(changed.mock.calls.map(([next]) => next)).toEqual(choices)
})
