import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import KestovaButton from './KestovaButton.vue'

test('a busy button takes no press, not even by key', async () => {
  const button = mount(KestovaButton, { props: { busy: true }, slots: { default: 'Save' }, attachTo: document.body })
  // A key's press arrives as a click without a pointer.
  button.element.click()
  expect(button.emitted('click')).toBeUndefined()
  await button.setProps({ busy: false })
  button.element.click()
  expect(button.emitted('click')).toHaveLength(1)
})

test('the second half of a double click does not press what the first half has made of the button', async () => {
  const button = mount(KestovaButton, { slots: { default: 'Follow' } })
  const press = (detail: number) => button.trigger('click', { detail })
  await press(1)
  await button.setProps({ busy: true })
  await button.setProps({ busy: false })
  await press(2)
  expect(button.emitted('click')).toHaveLength(1)
  await press(1)
  await press(2)
  expect(button.emitted('click')).toHaveLength(3)
})

test('a disabled button leads nowhere, though it was a link', () => {
  const button = mount(KestovaButton, { props: { href: 'https://kestova.example', disabled: true } })
  expect(button.attributes()).toMatchObject({ type: 'button', disabled: '' })
  expect(button.attributes('href')).toBeUndefined()
})
