/*
 * Checks when the status feed loads again and what it keeps on failure, then which entries lead to
 * which reasons. A clock and an index held in variables stand in for time and network, so the
 * waiting periods are tested to the millisecond.
 */
import { expect, test, vi } from 'vitest'
import { createGepStatusFeed, gepSupportStatus } from './status-feed.ts'

test('the status is read once in ten minutes, and kept when it cannot be read', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  let [time, loads] = [0, 0]
  // The rows without an id must be dropped without harm to the others, and the number 1 must be
  // found as "1".
  let answer: unknown = [{ game_id: 1, state: 3 }, { state: 3 }, null, { game_id: '2' }]
  const feed = createGepStatusFeed({
    now: () => time,
    async fetchIndex() {
      loads += 1
      if (answer instanceof Error) throw answer
      return answer
    },
  })
  // Two calls at once must share one load.
  await Promise.all([feed.refresh(), feed.refresh()])
  expect([loads, feed.entryFor('1')?.state, feed.entryFor('2')?.game_id]).toEqual([1, 3, '2'])
  time = 599_999
  await feed.refresh()
  expect(loads).toBe(1)

  answer = new Error('offline')
  // The fresh period ends exactly here. The failed load then sets the next try to 720,000, so
  // 719,999 is still too early.
  time = 600_000
  await feed.refresh()
  time += 119_999
  await feed.refresh()
  expect([loads, feed.entryFor('1')?.state]).toEqual([2, 3])
  // An answer that isn't a list counts as a failure too, and the old entries stay.
  answer = 'maintenance'
  time += 1
  await feed.refresh()
  expect([loads, feed.entryFor('1')?.state]).toEqual([3, 3])
  vi.restoreAllMocks()
})

const known = new Set(['1'])
test.each([
  [{ state: 1 }, { gepVersion: '1.0', supported: known }, undefined],
  [{ state: 3, disabled_electron: true }, {}, { reasons: ['red', 'disabled'] }],
  [
    { min_gep_version_electron: '1.10.0' },
    { gepVersion: '1.9.9' },
    { reasons: ['gep-too-old'], minGepVersion: '1.10.0' },
  ],
  [{ min_gep_version_electron: '1.10.0' }, { gepVersion: '1.10' }, undefined],
  [{ min_gep_version_electron: '1.10.0' }, {}, undefined],
  [undefined, { supported: new Set<string>() }, { reasons: ['not-supported'] }],
])('%j with %j', (entry, running, status) => {
  expect(gepSupportStatus('1', entry, running)).toEqual(status)
})
