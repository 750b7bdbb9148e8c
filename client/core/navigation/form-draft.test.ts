/*
 * Checks that plain forms share one question when all are left together, but not when one closes
 * by itself.
 */
import { flushPromises } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { inSetup } from '../../test/in-setup.ts'
import { leaveDrafts } from './draft-guard.ts'
import { askingForm, useFormDraft } from './form-draft.ts'

test('whoever leaves three forms with changes is asked once, and whoever closes one only about that', async () => {
  const discard = vi.fn<() => void>()
  const [form] = [1, 2, 3].map(() => inSetup(() => useFormDraft({ isDirty: () => true, discard })))
  const go = vi.fn<() => void>()
  for (const [leave, count] of [
    [() => form?.leave(go), 1],
    [() => leaveDrafts(go), 3],
  ] as const) {
    void leave()
    await flushPromises()
    expect(askingForm.value?.count).toBe(count)
    if (count === 1) askingForm.value?.keep()
  }
  // Gives up all three drafts at once. `isDirty` stays true, so only that mark lets the remaining
  // guards pass without asking again, and `go` runs once.
  askingForm.value?.drop()
  await flushPromises()
  expect([askingForm.value, go.mock.calls.length, discard.mock.calls.length]).toEqual([undefined, 1, 3])
})
