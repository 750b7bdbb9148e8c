import { expect, test } from 'vitest'
import { deriveSoundSlug, isSoundSlug, uniqueSoundSlug } from './sound-names.ts'

test.each([
  ['Crème Brûlée!! (Remix)', 'creme-brulee-remix'],
  ['★ ★', ''],
  [`${'a'.repeat(63)} b`, 'a'.repeat(63)],
])('a sound named %s has the slug "%s"', (name, slug) => {
  expect(deriveSoundSlug(name)).toBe(slug)
})

test('a slug that is already taken gets a number, without getting too long', () => {
  expect(uniqueSoundSlug('boom', new Set(['boom', 'boom-2']))).toBe('boom-3')
  const long = `${'a'.repeat(61)}-bc`
  const free = uniqueSoundSlug(long, new Set([long]))
  expect([free, isSoundSlug(free)]).toEqual([`${'a'.repeat(61)}-2`, true])
})
