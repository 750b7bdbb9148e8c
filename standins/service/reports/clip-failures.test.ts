/*
 * Checks the two limits on reports about failed clips: how large one may be when it is sent, and
 * how many are kept for each player. The first test needs just the schema, the second a real store
 * in a temporary folder.
 */
import { expect, onTestFinished, test } from 'vitest'
import { newTempFolder } from '../../../desktop/files/test/temp-folder.ts'
import { createStore } from '../data/store.ts'
import type { Player } from '../people/records.ts'
import { createClipFailures, sentClipFailures } from './clip-failures.ts'

/** Eight failures with the lines of the log that a desktop adds to each. */
const reportWith = (line: string) => ({
  reports: Array.from({ length: 8 }, (_, index) => ({
    id: `f${index}`,
    reason: 'no-file',
    occurredAt: '2026-12-31T20:00:00.000Z',
    logTail: Array.from({ length: 100 }, () => ({ at: '2026-12-31T19:59:59.000Z', level: 'warn', message: line })),
  })),
})

// Eight failures with 100 lines each make 800 lines. At 600 letters that is 480,000 plus the JSON
// around them, well below the limit of 1,000,000; at 1200 it is 960,000, and about 60 more for
// each line push it over.
test.each([
  [600, true],
  [1200, false],
])('a report with lines of %i letters is accepted: %s', (letters, isAccepted) => {
  expect(sentClipFailures.safeParse(reportWith('x'.repeat(letters))).success).toBe(isAccepted)
})

test("a player's newest twenty reports are kept, and all of the others'", () => {
  const store = createStore({ folder: newTempFolder('clip-failures'), now: Date.now })
  onTestFinished(store.close)
  const failures = createClipFailures({ store, now: Date.now })
  // The table starts with samples, so they are counted first and added to the expected total.
  const samples = failures.list(null, null).length
  const file = (userId: string, note: string) =>
    failures.file({ userId } as Player, sentClipFailures.parse({ ...reportWith(''), note }))
  file('other', 'first')
  for (let number = 1; number <= 22; number++) file('one', String(number))
  const reports = failures.list(null, null)
  const notes = reports.filter(({ userId }) => userId === 'one').map(({ note }) => Number(note))
  // Of 22 reports the first two are gone, which leaves 3 to 22. Sorted as numbers, because reports
  // filed within the same millisecond have no certain order.
  expect(notes.toSorted((a, b) => a - b)).toEqual(Array.from({ length: 20 }, (_, index) => index + 3))
  expect(reports).toHaveLength(samples + 21)
})
