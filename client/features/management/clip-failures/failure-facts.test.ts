/*
 * Checks how the details of a failure become text: the log tail line by line, and facts of which
 * some are missing.
 */
import { expect, test } from 'vitest'
import { factsOf, formatLogTail } from './failure-facts.ts'

// The second text is no JSON at all, the third is valid JSON but no array; both must come back
// unchanged.
test.each([
  [
    '[{"at":"20:01","level":"warn","message":"no disk"},{"at":"20:02","level":"log","message":"x"}]',
    '[20:01] warn no disk\n[20:02] log x',
  ],
  ['[recorder] plain words', '[recorder] plain words'],
  ['{"at":"20:01"}', '{"at":"20:01"}'],
  [null, ''],
])('the log tail %s', (text, shown) => {
  expect(formatLogTail(text)).toBe(shown)
})

// `false` gives the word for no, while a missing field gives null.
test("a setting that is off differs from one that wasn't reported", () => {
  const failure = {
    eventId: '1',
    reason: 'no-file',
    occurredAt: '',
    clippingEnabled: false,
    clipsFolderFreeBytes: 1024 ** 3,
  }
  const facts = Object.fromEntries(factsOf(failure, (key) => key, ['Yes', 'No']).map(({ key, value }) => [key, value]))
  expect(facts).toMatchObject({ clippingEnabled: 'No', bufferArmed: null, freeSpace: '1.0 GB', clipLength: null })
})
