/*
 * Mounts settings rows with different controls in a real browser, and checks the names that screen
 * readers get, what a click on the label does, and how the width is shared out. The controls are
 * passed in as slots, so the row has to connect its label to whatever it is given.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { h, ref } from 'vue'
import '../style.css'
import { testI18n } from '../test/i18n.ts'
import KestovaButton from './KestovaButton.vue'
import KestovaSelect from './KestovaSelect.vue'
import KestovaSettingsRow from './KestovaSettingsRow.vue'
import KestovaSlider from './KestovaSlider.vue'
import KestovaSwitch from './KestovaSwitch.vue'

test('a row’s label names its control and activates it, but presses no plain button', async () => {
  const [isOn, presses] = [ref(false), ref(0)]
  const toggle = () => h(KestovaSwitch, { modelValue: isOn.value, 'onUpdate:modelValue': (on) => (isOn.value = on) })
  const button = () => h(KestovaButton, { onClick: () => presses.value++ }, () => 'Change')
  const render = () => [
    h(KestovaSettingsRow, { label: 'Volume' }, () => h(KestovaSlider, { modelValue: 30, label: 'Volume' })),
    h(KestovaSettingsRow, { label: 'Clip while I play', hint: 'Keeps the last moments ready.' }, toggle),
    h(KestovaSettingsRow, { label: 'Clips folder' }, button),
  ]
  const shown = mount({ render }, { attachTo: document.body })

  await page.getByText('Clip while I play').click()
  await expect.element(page.getByRole('switch', { name: 'Clip while I play' })).toBeChecked()
  await expect.element(page.getByRole('switch')).toHaveAccessibleDescription('Keeps the last moments ready.')
  // A switch may be flipped through its label, but a button could start something, so this click
  // must leave `presses` at 0. The label still becomes part of the button's name.
  await page.getByText('Clips folder').click()
  await expect.element(page.getByRole('button', { name: 'Clips folder Change' })).toBeVisible()
  expect(presses.value).toBe(0)
  // The slider has to keep a usable width beside its label.
  expect(document.querySelector('.blocks')?.clientWidth).toBeGreaterThan(150)
  shown.unmount()
})

/**
 * The key ties each element to its words. When a button is added in front, Vue inserts a new
 * element instead of relabelling the existing one.
 */
const button = (words: string) => h(KestovaButton, { key: words }, () => words)

test('a button keeps its own name when another is added before it', async () => {
  const isConnected = ref(true)
  const buttons = () => [...(isConnected.value ? [] : [button('Set up')]), button('Reconnect')]
  const render = () => h(KestovaSettingsRow, { label: 'Connection' }, buttons)
  const shown = mount({ render }, { attachTo: document.body })
  // "Set up" now comes first and has to take over the row's label, although "Reconnect" was there
  // before it.
  isConnected.value = false
  await expect.element(page.getByRole('button', { name: 'Connection Set up' })).toBeVisible()
  await expect.element(page.getByRole('button', { name: 'Reconnect' })).toBeVisible()
  shown.unmount()
})

test('a long text in the control leaves the row’s label readable', async () => {
  await page.viewport(1000, 600)
  const name = 'Microphone array with noise reduction (High Definition Audio over the dock at the front)'
  const options = [{ value: 'array', label: name }]
  const select = () => h(KestovaSelect, { modelValue: 'array', options, label: 'Microphone' })
  // The fixed width leaves too little room for the whole microphone name, so the select has to
  // give way.
  const render = () => h(KestovaSettingsRow, { label: 'Microphone', style: 'width: 660px' }, select)
  const shown = mount({ render }, { attachTo: document.body, global: { plugins: [testI18n()] } })
  expect(shown.get('label').element.clientWidth).toBeGreaterThan(200)
  shown.unmount()
})
