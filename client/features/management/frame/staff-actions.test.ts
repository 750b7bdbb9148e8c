/*
 * Tests what `useStaffActions` does when a change fails: whether it loads the section again, and
 * which message it shows.
 */
import { expect, test, vi } from 'vitest'
import { HttpError } from '../../../core/service/http.ts'
import { toastBus } from '../../../core/toast/toast-bus.ts'
import { inSetup } from '../../../test/in-setup.ts'
import { useStaffActions } from './staff-actions.ts'

// Only the 500 leaves the section as it is. The 200 stands for a request that arrived but whose
// answer was unusable, so it counts as lost, like the 504.
test.each([
  ['the service is troubled', 500, 0],
  ['somebody else has decided it', 409, 1],
  ['somebody else has removed it', 404, 1],
  ['nobody knows whether it is done', 504, 1],
  ['the answer can’t be read', 200, 1],
])('when %s (%i), the section is loaded again %i times', async (_why, status, loads) => {
  const reload = vi.fn<() => void>()
  const { run } = inSetup(() => useStaffActions(reload))
  expect(await run('change', () => Promise.reject(new HttpError('No', { status })), 'Failed')).toBe(false)
  expect(reload).toHaveBeenCalledTimes(loads)
})

test.each([
  [409, 'Someone else has just decided on this.'],
  [500, 'Failed'],
])('a decision that is refused with %i says "%s"', async (status, expected) => {
  const told: string[] = []
  // Collects the messages from the shared bus, so the listener has to be removed again before the
  // test ends.
  const { off } = toastBus.add.on(({ detail = '' }) => void told.push(detail))
  const { decide } = inSetup(() => useStaffActions())
  await decide('accept', () => Promise.reject(new HttpError('No', { status })), 'Failed')
  off()
  expect(told).toEqual([expect.stringContaining(expected)])
})
