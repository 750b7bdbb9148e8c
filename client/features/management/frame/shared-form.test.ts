/*
 * Tests the shared form through `useConfigForm`, with a fake service whose answers are swapped
 * between the steps. They cover what the form shows after a failed read, a lost answer, and
 * changes that others save in the meantime.
 */
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import { noteBreak, noteReturn } from '../../../core/service/connection.ts'
import { fakeService } from '../../../test/fakes.ts'
import { inSetup } from '../../../test/in-setup.ts'
import { useConfigForm } from '../publishing/use-config-form.ts'

const READ = 'GET /api/config/PROMO_MESSAGE'
const SAVE = 'PATCH /api/management/config'

beforeEach(() => setActivePinia(createPinia()))

async function openForm() {
  const form = inSetup(() => useConfigForm('PROMO_MESSAGE', { nameOf: () => 'Message' }))
  await flushPromises()
  return form
}

// A 404 counts as a setting that is still empty, so the form can be used; a 500 leaves it failed
// and not ready.
test.each([
  ['that nobody has saved yet', 404, true],
  ['that cannot be read', 500, false],
])('a setting %s', async (_which, status, isReady) => {
  fakeService({ [READ]: status })
  const form = await openForm()
  expect([form.isReady.value, form.hasFailed.value, form.stored.value.text]).toEqual([isReady, !isReady, ''])
})

test('if the answer to a save is lost, the form checks what is stored and keeps the typed text', async () => {
  const service = fakeService({ [READ]: { value: 'Old' } })
  const form = await openForm()
  form.fields.text = 'New one'
  // The change is stored, but its answer is lost. "New" can therefore reach `stored` only through
  // another read, and it differs from the typed "New one" to show which of the two ends up where.
  service.answers[SAVE] = () => {
    service.answers[READ] = { value: 'New' }
    return 504
  }
  await form.save()
  expect([form.stored.value.text, form.fields.text]).toEqual(['New', 'New one'])

  // This answer is about another key, so its "1.0.0" must not become the stored value.
  service.answers[SAVE] = { key: 'FRONTEND_VERSION', value: '1.0.0' }
  await form.save()
  expect(form.stored.value.text).toBe('New')
})

test('changes that others have saved appear in fields that were not changed here', async () => {
  const service = fakeService({ [READ]: { value: 'Old' } })
  const form = await openForm()
  service.answers[READ] = { value: 'Theirs' }
  noteBreak()
  noteReturn()
  await flushPromises()
  expect(form.fields.text).toBe('Theirs')
})

test('a value that others have saved must have been seen before it can be replaced', async () => {
  const { answers, count } = fakeService({ [READ]: { value: 'Old' }, [SAVE]: { key: 'PROMO_MESSAGE', value: 'Mine' } })
  const form = await openForm()
  form.fields.text = 'Mine'
  // Saved by somebody else after the form was opened. The first save reads it and stops before the
  // PATCH, hence the count of 0; by the second it has been seen, so the PATCH goes out.
  answers[READ] = { value: 'Theirs' }
  await form.save()
  expect([count(SAVE), form.stored.value.text, form.fields.text]).toEqual([0, 'Theirs', 'Mine'])
  await form.save()
  expect([count(SAVE), form.stored.value.text]).toEqual([1, 'Mine'])
})
