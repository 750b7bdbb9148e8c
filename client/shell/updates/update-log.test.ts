import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { fakeService } from '../../test/fakes.ts'
import { useUpdateLogStore } from './update-log.ts'

test.each([
  ['a note', true, { version: '3.4.0', title: 'New', body: 'Much' }],
  ['an empty note', false, {}],
  ['no note', false, 204],
])('%s covers the window: %j', async (_what, isShown, answer) => {
  setActivePinia(createPinia())
  fakeService({ 'GET /api/update-log/current': answer })
  const store = useUpdateLogStore()
  await store.load()
  expect(store.visible).toBe(isShown)
})
