/*
 * Checks that a series of quick clicks keeps moving the row it started on.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { testI18n } from '../../../test/i18n.ts'
import MoveButtons from './MoveButtons.vue'

test('quick clicks move the same row on, even if another row is now under the pointer', async () => {
  const [meant, other] = ['Posts', 'Links'].map((name) =>
    mount(MoveButtons, { props: { name, isFirst: false, isLast: false }, global: { plugins: [testI18n()] } }),
  )
  // `detail` is the browser's count of consecutive clicks. Clicks 2 and 3 land on the other row,
  // yet the first row must emit all three moves.
  await meant?.get('button').trigger('click', { detail: 1 })
  await other?.get('button').trigger('click', { detail: 2 })
  await other?.get('button').trigger('click', { detail: 3 })
  expect([meant?.emitted('move'), other?.emitted('move')]).toEqual([[[-1], [-1], [-1]], undefined])
})
