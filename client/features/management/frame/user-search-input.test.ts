/*
 * Tests that leaving the user search without choosing anybody empties the field and emits no new
 * value.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { fakeService } from '../../../test/fakes.ts'
import { testI18n } from '../../../test/i18n.ts'
import UserSearchInput from './UserSearchInput.vue'

test('a typed name that was not chosen does not stay in the field', async () => {
  fakeService({ 'GET /api/users': { content: [] } })
  // Attached to the document, since a detached input can't take the focus and so wouldn't lose it
  // either.
  const search = mount(UserSearchInput, {
    props: { modelValue: '' },
    global: { plugins: [testI18n()] },
    attachTo: document.body,
  })
  const field = search.get('input')
  field.element.focus()
  await field.setValue('Tamsin')
  field.element.blur()
  await search.vm.$nextTick()
  expect([field.element.value, search.emitted('update:modelValue')]).toEqual(['', undefined])
})
