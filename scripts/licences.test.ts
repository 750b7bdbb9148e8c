import { expect, test } from 'vitest'
import { noticesFor } from './licences.ts'

test('players get nothing without the text of its licence', () => {
  expect(noticesFor().filter(({ texts }) => texts.length === 0)).toEqual([])
})
