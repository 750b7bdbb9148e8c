/*
 * Checks the scoring, ranking and titles of moments with worked numbers, so a changed weight,
 * factor or label in the code shows up here.
 */
import { expect, test } from 'vitest'
import { clampTitle, clipScore, momentScore, rankMoments, vodCutTitle, wholeHeadline } from './moments.ts'

const kills = (count: number) => Array.from({ length: count }, (_, atSec) => ({ category: 'kill' as const, atSec }))

test('a clip scores by its best moment, and a little more for each further one', () => {
  // One kill weighs 20 and each further moment adds 4, up to 20: five give 20 + 16 = 36, seven
  // stop at 40.
  expect([0, 2, 5, 7].map((count) => clipScore(kills(count)))).toEqual([0, 24, 36, 40])
  // A clutch against three gives 20 × (1 + 0.15 × 3) = 29, and match point multiplies that by 1.3.
  expect(momentScore({ category: 'kill', context: { clutchSize: 3 } })).toBeCloseTo(29)
  expect(momentScore({ category: 'kill', context: { clutchSize: 3, matchPoint: true } })).toBeCloseTo(37.7)
})

test('of equal moments the later one leads', () => {
  const moments = [
    { category: 'kill' as const, atSec: 1, name: 'early' },
    { category: 'goal' as const, atSec: 0, name: 'goal' },
    { category: 'kill' as const, atSec: 5, name: 'late' },
    { category: 'kill' as const, atSec: 5, name: 'late too' },
  ]
  // Both late kills tie on score and time, so the stable sort keeps their input order.
  expect(rankMoments(moments).map(({ name, rank }) => `${rank} ${name}`)).toEqual([
    '0 goal',
    '1 late',
    '2 late too',
    '3 early',
  ])
})

test.each([
  [3725, 'Halo', [], 'Halo - Friday @ 1:02:05'],
  [65, undefined, [], 'Friday @ 1:05'],
  [0, 'Halo', [{ category: 'kill' }, { category: 'kill' }] as const, 'Halo - Kill x2'],
  [0, 'Halo', [{ category: 'kill' }, { category: 'custom', label: ' mine ' }] as const, 'Halo - mine'],
])('a cut at %s s of %s', (startSec, game, markers, title) => {
  expect(vodCutTitle('Friday', startSec, game, markers)).toBe(title)
})

// Only a headline that starts with a counted multi-kill is rewritten, so "Match win" stays.
test.each([
  ['Multi-kill x3 (1v3 clutch)', 'multikill', 4, 'Multi-kill x4 (1v3 clutch)'],
  ['Multi-kill x4', 'ace', 5, 'Ace'],
  ['Match win', 'multikill', 3, 'Match win'],
] as const)('%s of a clip with %s of %i kills', (headline, category, multikillCount, whole) => {
  expect(wholeHeadline(headline, [{ category: 'kill' }, { category, context: { multikillCount } }])).toBe(whole)
})

test('a title is never cut through a character', () => {
  // The emoji takes two units, 201 in all, so a cut at 200 would leave half of it.
  expect(clampTitle('x'.repeat(199) + '😀')).toBe('x'.repeat(199))
})
