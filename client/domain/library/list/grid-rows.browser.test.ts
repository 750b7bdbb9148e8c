/*
 * Compares the columns that gridMetrics computes with those that the browser lays out from the
 * stylesheet.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import '../../../style.css'
import { gridMetrics } from './grid-rows.ts'

// With a gap of 16, 2424 px would fit nine cells of 248, but the cap keeps five.
test.each([
  [664, 2],
  [1144, 4],
  [1464, 5],
  [2424, 5],
])('%i px hold %i clips beside each other, the first ones and those that are still loading', async (width, columns) => {
  await page.viewport(1280, 800)
  document.body.innerHTML = `<div class="clip-grid" style="width: ${width}px"></div>`
  const { gridTemplateColumns } = getComputedStyle(document.querySelector('.clip-grid')!)
  expect([gridMetrics(width, false).columns, gridTemplateColumns.split(' ').length]).toEqual([columns, columns])
})
