/*
 * Fails with the titles of packages for which `noticesFor` finds no text.
 */
import { expect, test } from 'vitest'
import { noticesFor } from './licences.ts'

test('the licence text of everything that players get is known', () => {
  expect(noticesFor().filter(({ texts }) => texts.length === 0)).toEqual([])
})
