/*
 * Moves a fake clock to check how long the shop stays hidden and what ends that early.
 */
import { expect, test, vi } from 'vitest'
import { useMerchVisibility } from './merch-visibility.ts'

test('the shop stays hidden for a month, unless the player shows it again', () => {
  vi.useFakeTimers()
  const merch = useMerchVisibility()
  merch.hide('CONNECTION_POST:p1')
  vi.advanceTimersByTime(29 * 24 * 3_600_000)
  // Each new call reads the stored time again, as after a reload.
  expect(useMerchVisibility().hidden.value).toBe(true)
  vi.advanceTimersByTime(2 * 24 * 3_600_000)
  expect(useMerchVisibility().hidden.value).toBe(false)

  merch.hide('CONNECTION_POST:p1')
  merch.undo()
  expect([merch.hidden.value, merch.hiddenSlot.value, useMerchVisibility().hidden.value]).toEqual([false, null, false])
  // `abc` becomes NaN, which isn't later than any time.
  localStorage.setItem('kestova_merch_hidden_until', 'abc')
  expect(useMerchVisibility().hidden.value).toBe(false)
})
