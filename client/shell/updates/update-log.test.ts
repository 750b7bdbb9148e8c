/*
 * Runs the store through several starts of the client against a fake service, to check who sees
 * the release note. What the player has seen carries over from start to start in localStorage.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { fakeService } from '../../test/fakes.ts'
import { useUpdateLogStore } from './update-log.ts'

const NOTE = { version: '3.4.0', title: 'New', body: 'Much' }

/** Whether the note covers the window after a start with this answer. */
async function isShownAfterStart(answer: object | number) {
  // A new Pinia makes the store's setup run again and reread the seen version.
  setActivePinia(createPinia())
  fakeService({ 'GET /api/update-log/current': answer })
  const store = useUpdateLogStore()
  await store.load()
  return store.visible
}

test.each([
  ['a note', true, NOTE],
  ['an empty note', false, {}],
  ['no note', false, 204],
])('%s covers the window of who knows an earlier release: %j', async (_what, isShown, answer) => {
  // Without a stored version the player would count as new, and the note would be marked as seen
  // instead of shown.
  localStorage.setItem('kestova.updateLogSeenVersion', '3.3.0')
  expect(await isShownAfterStart(answer)).toBe(isShown)
})

test('a new player hears only of what changes from now on', async () => {
  // The 503 stores nothing, so the player is still new at the second start. The 204 ends that, so
  // the third start shows 3.4.0.
  expect(await isShownAfterStart(503)).toBe(false)
  expect(await isShownAfterStart(204)).toBe(false)
  expect(await isShownAfterStart(NOTE)).toBe(true)
  localStorage.clear()
  expect(await isShownAfterStart(NOTE)).toBe(false)
  expect(await isShownAfterStart({ ...NOTE, version: '3.5.0' })).toBe(true)
})
