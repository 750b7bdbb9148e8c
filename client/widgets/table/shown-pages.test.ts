/*
 * Checks the pager's pages around the points where its form changes: of 25 pages in 7 places, page
 * 3 still belongs to the start, while page 4 stands between two gaps.
 */
import { expect, test } from 'vitest'
import { shownPages } from './shown-pages.ts'

test.each([
  [0, 7, 7, '0 1 2 3 4 5 6'],
  [3, 25, 7, '0 1 2 3 4 gap 24'],
  [4, 25, 7, '0 gap 3 4 5 gap 24'],
  [20, 25, 7, '0 gap 19 20 21 gap 24'],
  [21, 25, 7, '0 gap 20 21 22 23 24'],
  [1, 25, 5, '0 1 2 gap 24'],
  [2, 25, 5, '0 gap 2 gap 24'],
  [23, 25, 5, '0 gap 22 23 24'],
])('page %i of %i in %i places', (current, count, places, shown) => {
  expect(shownPages(current, count, places).join(' ')).toBe(shown)
})
