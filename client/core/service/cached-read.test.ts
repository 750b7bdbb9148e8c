/*
 * Counts the reads behind `cachedRead` on a faked clock.
 */
import { expect, test, vi } from 'vitest'
import { cachedRead } from './cached-read.ts'

test('reads are shared for a minute, empty answers are not', async () => {
  vi.useFakeTimers()
  const read = vi.fn<() => Promise<string>>().mockResolvedValueOnce('').mockResolvedValue('found')
  const ask = () => cachedRead('u1', 'badge', read)
  expect(await ask()).toBe('')
  expect(await Promise.all([ask(), ask()])).toEqual(['found', 'found'])
  // The empty answer took one read, and the two simultaneous calls shared the second.
  expect(read).toHaveBeenCalledTimes(2)
  // At exactly 60,000 ms an entry is no longer young enough.
  vi.advanceTimersByTime(60_000)
  await ask()
  expect(read).toHaveBeenCalledTimes(3)
})
