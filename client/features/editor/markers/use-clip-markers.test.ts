/*
 * Checks how new markers are numbered, and that a clip with fifty markers gets no more.
 */
import { expect, test } from 'vitest'
import { nextUserMarker } from './use-clip-markers.ts'

const labels = (...names: string[]) => names.map((label, atSec) => ({ atSec, label }))
const nameOf = (n: number) => `Marker ${n}`

// The number follows the highest one in use and doesn't fill gaps: 1 and 3 lead to 4.
test.each([
  ['the first', [], 'Marker 1'],
  ['after one was removed', labels('Marker 1', 'Marker 3'), 'Marker 4'],
  ['after one was renamed', labels('Triple', 'Marker 2'), 'Marker 3'],
  ['the fifty-first', labels(...Array.from({ length: 50 }, (_, at) => nameOf(at + 1))), undefined],
])('the name of a new marker: %s', (_, existing, label) =>
  expect(nextUserMarker(existing, 5, nameOf)?.label).toBe(label),
)
