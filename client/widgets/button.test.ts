/*
 * Checks which clicks the button passes on, by counting its emitted `click` events while its props
 * and focus change. The count adds up within a test, so later expectations include earlier clicks.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import KestovaButton from './KestovaButton.vue'

test('a busy button ignores clicks, also by keyboard', async () => {
  const button = mount(KestovaButton, { props: { busy: true }, slots: { default: 'Save' }, attachTo: document.body })
  // Pressing a key on a button causes a click without a pointer.
  button.element.click()
  expect(button.emitted('click')).toBeUndefined()
  await button.setProps({ busy: false })
  button.element.click()
  expect(button.emitted('click')).toHaveLength(1)
})

test('the second click of a double click does not trigger what the button does after the first', async () => {
  const button = mount(KestovaButton, { slots: { default: 'Follow' } })
  // `detail` is the browser's count of clicks in quick succession: 1 for the first, 2 for the
  // second of a double click.
  const press = (detail: number) => button.trigger('click', { detail })
  await press(1)
  // Busy is over again before the second click, so it can't be the reason why that one is ignored.
  await button.setProps({ busy: true })
  await button.setProps({ busy: false })
  await press(2)
  expect(button.emitted('click')).toHaveLength(1)
  // With no change between them, both clicks count: 1 from before and 2 now make 3.
  await press(1)
  await press(2)
  expect(button.emitted('click')).toHaveLength(3)
})

test('a button that is disabled by its own press keeps the focus, but ignores more presses', async () => {
  const button = mount(KestovaButton, { slots: { default: 'Save' }, attachTo: document.body })
  button.element.focus()
  await button.setProps({ disabled: true })
  expect(document.activeElement).toBe(button.element)
  button.element.click()
  expect(button.emitted('click')).toBeUndefined()
  // This only sends the event and leaves the button the active element, as when the window goes to
  // the background. `blur()` below really takes the focus away, and only then may the native
  // `disabled` appear.
  await button.trigger('blur') // the window loses the focus
  expect(document.activeElement).toBe(button.element)
  expect(button.element.matches(':disabled')).toBe(false)
  button.element.blur()
  await button.vm.$nextTick()
  expect(button.element.matches(':disabled')).toBe(true)
})

test('a disabled button is no link, even if it has an address', () => {
  const button = mount(KestovaButton, { props: { href: 'https://kestova.example', disabled: true } })
  expect(button.attributes()).toMatchObject({ type: 'button', disabled: '' })
  expect(button.attributes('href')).toBeUndefined()
})
