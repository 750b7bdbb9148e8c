/*
 * Checks the carousel's page arithmetic with plain numbers, without mounting anything.
 */
import { expect, test } from 'vitest'
import { columnsFor, pageCount, pageShowing, stepPage, trackOffset } from './carousel-pages.ts'

// Three cards of 150 px need 450 px, so 449 px hold only two. A width of 0 gives all four that are
// wanted.
test.each([
  [0, 4],
  [700, 4],
  [449, 2],
  [90, 1],
])('%i px have room for %i of four cards', (width, columns) => {
  expect(columnsFor(width, 4, 150)).toBe(columns)
})

// With seven cards in four columns, the second page begins at card 3 instead of 4 to be full, and
// 3 / 4 is 75 %.
test.each([
  [{ count: 3, columns: 4, step: 4 }, [0]],
  [{ count: 7, columns: 4, step: 4 }, [0, 75]],
  [{ count: 5, columns: 2, step: 1 }, [0, 50, 100, 150]],
])('%o moves by whole cards and ends with a full page', (row, offsets) => {
  expect(Array.from({ length: pageCount(row) }, (_, page) => trackOffset(page, row))).toEqual(offsets)
})

test('after the last page comes the first if the carousel is circular, otherwise paging stops there', () => {
  expect([stepPage(2, 1, 3, true), stepPage(0, -1, 3, true)]).toEqual([0, 2])
  expect([stepPage(2, 1, 3, false), stepPage(0, -1, 3, false)]).toEqual([2, 0])
})

test('the page only changes for a card that is not visible', () => {
  const row = { count: 7, columns: 4, step: 4 }
  expect([pageShowing(3, 1, row), pageShowing(2, 1, row), pageShowing(6, 0, row)]).toEqual([1, 0, 1])
})
