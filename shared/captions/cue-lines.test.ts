/*
 * Checks how captions are cut into lines: by word count, by the time there is to show them, and by
 * the times of heard words.
 */
import { expect, test } from 'vitest'
import { splitCueLines } from './cue-lines.ts'

/**
 * Five words over 3 seconds get 0.6 seconds each, so the third begins at 1.2 and the fourth at
 * 1.8.
 */
const cue = { startSec: 0, endSec: 3, text: 'Nice shot, let’s keep going' }

test.each([
  [
    2,
    [
      [0, 'Nice shot,'],
      [1.2, 'let’s keep'],
      [2.4, 'going'],
    ],
  ],
  [
    3,
    [
      [0, 'Nice shot, let’s'],
      [1.8, 'keep going'],
    ],
  ],
  [0, [[0, cue.text]]],
])('at most %i words a line', (most, lines) => {
  const rounded = splitCueLines([cue], most).map(({ startSec, text }) => [Number(startSec.toFixed(6)), text])
  expect(rounded).toEqual(lines)
})

// A quarter of a second has room for two lines of 0.1 seconds, so eight words go four to a line
// although two were asked for.
test('a short caption gets only as many lines as can be seen', () => {
  const lines = splitCueLines([{ startSec: 1, endSec: 1.25, text: 'a b c d e f g h' }], 2)
  expect(lines).toMatchObject([
    { startSec: 1, endSec: 1.125, text: 'a b c d' },
    { startSec: 1.125, endSec: 1.25 },
  ])
})

// The first line starts with the caption, not with its word at 0.5, and stays until the next line
// begins.
test('words keep the time at which they were heard', () => {
  const words = [
    { startSec: 0.5, endSec: 1, text: 'Nice' },
    { startSec: 2, endSec: 2.5, text: 'shot' },
  ]
  expect(splitCueLines([{ startSec: 0, endSec: 3, text: 'Nice shot', words }], 1)).toEqual([
    { startSec: 0, endSec: 2, text: 'Nice', words: [words[0]] },
    { startSec: 2, endSec: 3, text: 'shot', words: [words[1]] },
  ])
})
