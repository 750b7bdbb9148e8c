/*
 * Checks that escaping hides the risky characters and that parsing still gives back the same
 * record.
 */
import { expect, test } from 'vitest'
import { structuredDataText } from './document-head.ts'

test('structured data never closes its script', () => {
  const record = { name: '</script><b>&' }
  expect(structuredDataText(record)).not.toMatch(/[<>&]/)
  expect(JSON.parse(structuredDataText(record))).toEqual(record)
})
