import { expect, test } from 'vitest'
import { readBrowseQuery, writeBrowseQuery } from './browse-query.ts'

test.each([
  [{ sort: 'TRENDING', page: '-3' }, { sort: 'POPULAR' }],
  [{ sort: 'RECENT', page: 'abc', search: ['a', 'b'] }, { sort: 'RECENT' }],
  [
    { page: '2.7', search: 'bell' },
    { sort: 'POPULAR', search: 'bell', page: '2' },
  ],
])('of the address %j the gallery keeps %j', (given, kept) =>
  expect(writeBrowseQuery(readBrowseQuery(given))).toEqual(kept),
)
