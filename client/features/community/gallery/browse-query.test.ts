/*
 * Checks that an address read and written again keeps only valid values.
 */
import { expect, test } from 'vitest'
import { ARTICLE_SORTS } from '../../../domain/blog/blog-post.ts'
import { PACK_SORTS } from '../../../domain/style-packs/browse-packs.ts'
import { readBrowseQuery, writeBrowseQuery } from './browse-query.ts'

// An unknown order falls back to the first one, a repeated search is dropped, and page 2.7 becomes
// 2. Pages of -3 and "abc" become 0, which is not written.
test.each([
  [PACK_SORTS, { sort: 'TRENDING', page: '-3' }, { sort: 'POPULAR' }],
  [ARTICLE_SORTS, { sort: 'POPULAR' }, { sort: 'RECENT' }],
  [PACK_SORTS, { sort: 'RECENT', page: 'abc', search: ['a', 'b'] }, { sort: 'RECENT' }],
  [PACK_SORTS, { page: '2.7', search: 'bell' }, { sort: 'POPULAR', search: 'bell', page: '2' }],
] as const)('ordered by %j, of the address %j the gallery keeps %j', (sorts, given, kept) =>
  expect(writeBrowseQuery(readBrowseQuery<string>({ ...given } as never, sorts))).toEqual(kept),
)
