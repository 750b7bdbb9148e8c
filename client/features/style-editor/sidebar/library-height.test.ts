/*
 * Checks that unusable stored heights are ignored and others are kept within limits.
 */
import { afterEach, expect, test } from 'vitest'
import { ref } from 'vue'
import { useLibraryHeight } from './use-library-height.ts'

const STORED_AS = 'kestova.styleEditor.libraryHeight'
afterEach(() => localStorage.clear())

// In 800 pixels the upper limit is 800 - 120 = 680; in 150 the minimum of 96 wins.
test.each([
  ['abc', 800, undefined],
  ['-5', 800, undefined],
  ['40', 800, 96],
  ['700', 800, 680],
  ['300', 150, 96],
])('a library height of %s in a sidebar of %i pixels', (stored, sidebar, shown) => {
  localStorage.setItem(STORED_AS, stored)
  expect(useLibraryHeight(ref(sidebar)).height.value).toBe(shown)
})
