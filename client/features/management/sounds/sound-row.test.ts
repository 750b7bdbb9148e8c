import { mount } from '@vue/test-utils'
import { promiseTimeout } from '@vueuse/core'
import { expect, test } from 'vitest'
import { testI18n } from '../../../test/i18n.ts'
import KestovaSoundRow from './KestovaSoundRow.vue'

const sound = {
  id: '1',
  slug: 'boing',
  name: 'Boing',
  category: 'MEME',
  durationMs: 1100,
  url: '',
  active: true,
} as const

test('a new name is saved after a change that a click elsewhere in the list has started', async () => {
  const row = mount(KestovaSoundRow, {
    props: { sound, categories: [], playing: false, isFirst: false, isLast: false, busy: false },
    global: { plugins: [testI18n()] },
  })
  await row.get('input').setValue('Boing!')
  await row.setProps({ busy: true })
  await promiseTimeout(5)
  expect(row.emitted('update')).toBeUndefined()
  await row.setProps({ busy: false })
  await promiseTimeout(5)
  expect([row.emitted('update'), row.get('input').element.value]).toEqual([[[{ name: 'Boing!' }]], 'Boing!'])
})
