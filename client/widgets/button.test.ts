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
