/*
 * Types "1.050" into a field of the type number and expects the same string in the model, since a
 * detour through a number would give 1.05 and lose the last zero.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { h, ref } from 'vue'
import KestovaTextField from './KestovaTextField.vue'

test('a field for numbers returns the text exactly as it was typed', async () => {
  const price = ref('')
  const render = () =>
    h(KestovaTextField, {
      label: 'Price',
      type: 'number',
      step: 'any',
      modelValue: price.value,
      'onUpdate:modelValue': (next: string) => (price.value = next),
    })
  const field = mount({ render }, { attachTo: document.body })
  await userEvent.type(field.get('input').element, '1.050')
  expect(price.value).toBe('1.050')
  field.unmount()
})
