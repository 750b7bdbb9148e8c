/*
 * Runs `usable` over a table of answer, needed example and expected result. Rows lacking something
 * drop out of their list, while a missing part fails its whole record. `nothingOr` excuses only
 * absence: a `game` that is there but has no `id` still fails the record around it.
 */
import { expect, test, vi } from 'vitest'
import { usable } from './needs.ts'

const game = { id: 'g', name: 'Nova', extra: 1 }

test.each([
  ['a record with all that is needed, and more', game, { id: '' }, game],
  ['a record without it', { name: 'Nova' }, { id: '' }, undefined],
  ['nothing for a record', null, {}, undefined],
  ['a list for a record', [], {}, undefined],
  ['a record for a list', {}, [], undefined],
  ['an empty list', [], [{ id: '' }], []],
  ['a list with one broken row', [game, null, { name: 'x' }], [{ id: '' }], [game]],
  ['a list of broken rows', [{ name: 'x' }], [{ id: '' }], undefined],
  ['a page without its content', { content: null }, { content: [] }, undefined],
  [
    'a broken row within a page',
    { content: [game, {}], page: 1 },
    { content: [{ id: '' }] },
    { content: [game], page: 1 },
  ],
  ['nothing where nothing may come', undefined, { nothingOr: { id: '' } }, null],
  ['a broken part that may be missing', { id: 'p', game: {} }, { id: '', game: { nothingOr: { id: '' } } }, undefined],
  ['a text for a number', '3', 0, undefined],
])('%s', (_, answer, needed, expected) => {
  // Lists with broken rows log how many were left out, which would clutter the test output.
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(usable(answer, needed)).toEqual(expected)
})
