import { flushPromises } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { fakeService } from '../../../test/fakes.ts'
import { inSetup } from '../../../test/in-setup.ts'
import { useSetting } from './use-setting.ts'

const READ = 'GET /api/config/PROMO_MESSAGE'
const SAVE = 'PATCH /api/management/config'

test.each([
  ['that nobody has saved yet', 404, 'done', ''],
  ['that cannot be read', 500, 'error', undefined],
])('a setting %s', async (_which, status, state, stored) => {
  fakeService({ [READ]: status })
  const setting = inSetup(() => useSetting('PROMO_MESSAGE', () => 'Message'))
  await flushPromises()
  expect([setting.state.value, setting.stored.value]).toEqual([state, stored])
})

test('a save whose answer is lost looks what became of it, and keeps what was typed', async () => {
  const service = fakeService({ [READ]: { value: 'Old' }, [SAVE]: 504 })
  const setting = inSetup(() => useSetting('PROMO_MESSAGE', () => 'Message'))
  await flushPromises()
  setting.text.value = 'New one'
  service.answers[READ] = { value: 'New' }
  await setting.save('New')
  expect([setting.stored.value, setting.text.value]).toEqual(['New', 'New one'])

  service.answers[SAVE] = { key: 'FRONTEND_VERSION', value: '1.0.0' }
  await setting.save('Newer')
  expect(setting.stored.value).toBe('New')
})

test('what others saved meanwhile takes the place of a text that nobody has touched', async () => {
  const service = fakeService({ [READ]: { value: 'Old' } })
  const setting = inSetup(() => useSetting('PROMO_MESSAGE', () => 'Message'))
  await flushPromises()
  service.answers[READ] = { value: 'Theirs' }
  await setting.load()
  expect(setting.text.value).toBe('Theirs')
})

test('what others saved meanwhile is seen before it is replaced', async () => {
  const { answers, count } = fakeService({ [READ]: { value: 'Old' }, [SAVE]: { key: 'PROMO_MESSAGE', value: 'Mine' } })
  const setting = inSetup(() => useSetting('PROMO_MESSAGE', () => 'Message'))
  await flushPromises()
  setting.text.value = 'Mine'
  answers[READ] = { value: 'Theirs' }
  await setting.save('Mine')
  expect([count(SAVE), setting.stored.value, setting.text.value]).toEqual([0, 'Theirs', 'Mine'])
  await setting.save('Mine')
  expect(count(SAVE)).toBe(1)
})
