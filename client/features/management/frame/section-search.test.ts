/*
 * Checks `matchesQuery` with one fixed section: blank queries match, word order, capitals and
 * accents don't matter, and "titles" fails because only "title" occurs.
 */
import { expect, test } from 'vitest'
import { matchesQuery } from './section-search.ts'

const icons = { title: 'Game Icons', description: 'For games without one. Café' }

test.each([
  ['  ', true],
  ['icons  GAME', true],
  ['cafe', true],
  ['icons titles', false],
])('"%s" finds the section: %s', (query, isFound) => {
  expect(matchesQuery(query, icons)).toBe(isFound)
})
