/*
 * Each row gives one field as written here and as the service has it now, against the value `old`
 * that the form last read.
 */
import { expect, test } from 'vitest'
import { takeOver } from './take-over.ts'

test.each([
  ['nobody has saved', 'mine', 'old', 'mine', false],
  ['somebody has, where nothing was written', 'old', 'theirs', 'theirs', true],
  ['somebody has, where something was written', 'mine', 'theirs', 'mine', true],
  ['the own save has arrived, though not its answer', 'mine', 'mine', 'mine', false],
])('when %s', (_when, written, current, shown, isToBeSeen) => {
  const fields = { title: written }
  // `takeOver` has to run first, because it changes `fields` in place.
  expect([takeOver(fields, { title: 'old' }, { title: current }), fields.title]).toEqual([isToBeSeen, shown])
})
