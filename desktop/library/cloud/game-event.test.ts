/*
 * Checks which facts of a moment reach the post's card, as a table of category, context and
 * expected facts.
 */
import { expect, test } from 'vitest'
import type { MomentCategory, MomentContext } from '../../../shared/moments.ts'
import { readMatchStats } from './game-event.ts'

/**
 * The cases cover half a score, which is dropped for a win but kept for a goal, a scorer given as
 * a number, and a category without a card.
 */
const cases: [MomentCategory, MomentContext, object][] = [
  [
    'match_win',
    { kills: 20, teamScore: 13, mapName: ' Ascent\0 ' },
    { result: 'VICTORY', kills: 20, mapName: 'Ascent' },
  ],
  ['match_win', { teamScore: 13, opponentScore: 9, rank: 'Gold' }, { teamScore: 13, opponentScore: 9, rank: 'Gold' }],
  ['match_win', { rankBefore: 'Silver', rankAfter: 'Gold', rank: 'Gold' }, { rankBefore: 'Silver', rankAfter: 'Gold' }],
  ['goal', { teamScore: 2, scorer: 7 }, { teamScore: 2 }],
  ['ace', { multikillCount: 5 }, { multikillLabel: 'Ace', multikillCount: 5 }],
  ['clutch', { kills: 3 }, {}],
]
test.each(cases)('a post of %s with %j', (category, context, stats) => {
  // Every win must carry its result, so the rows need not repeat it.
  const result = category === 'match_win' ? { result: 'VICTORY' } : {}
  expect(readMatchStats({ category, context })).toEqual({ ...result, ...stats })
})
