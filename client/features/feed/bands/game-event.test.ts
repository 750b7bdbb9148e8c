/*
 * Checks which result, figures and rank a card gets from the loose facts of a game event.
 */
import { expect, test } from 'vitest'
import { toWinCard } from './game-event.ts'

const MATCH = { result: 'VICTORY', mapName: 'Market Hall', gameMode: 'Ranked', kills: 20, score: 1200 }

/** A card as a list of texts: its result, then its figures. */
function lineOf(eventCategory: string, meta: unknown) {
  // A string goes in as it is, so that broken JSON can be tested too.
  const { chip, slots } = toWinCard({ eventCategory, meta: typeof meta === 'string' ? meta : JSON.stringify(meta) })
  const outcome = chip && `${chip.icon.replace('tabler-', '')} ${chip.labelKey ?? chip.text}`
  return [outcome, ...slots.map(({ labelKey, value }) => `${labelKey} ${value}`)]
}

// The first match has both team scores, so score, result and map fill the three places. The second
// lacks one, so map, mode and `20 / 10 / 5` come first and the score drops out. In the third, -1
// kills are ignored but a score of -50 is kept. The boss's blank name gives way to the quest, and
// `'41'` attempts don't count because they are a string.
test.each([
  [
    'MATCH_RESULT',
    { ...MATCH, teamScore: 13, opponentScore: 9 },
    'trophy victory',
    'playerScore 1200',
    'matchScore 13-9',
    'map Market Hall',
  ],
  [
    'MATCH_RESULT',
    { ...MATCH, teamScore: 13, deaths: 10, assists: 5 },
    'trophy victory',
    'map Market Hall',
    'mode Ranked',
    'kda 20 / 10 / 5',
  ],
  ['MATCH_RESULT', { result: 'VICTORY', kills: -1, score: -50 }, 'trophy victory', 'playerScore -50'],
  ['MATCH_RESULT', { ...MATCH, result: 'DEFEAT' }, undefined],
  ['BR_PLACEMENT', { placement: 1, kills: 7 }, 'crown #1', 'kills 7'],
  ['BR_PLACEMENT', { placement: 7 }, 'medal #7'],
  ['BR_PLACEMENT', { placement: 0 }, undefined],
  [
    'BOSS_KILL',
    { result: 'VICTORY', bossName: '  ', questName: 'The Stair', attempts: '41' },
    'skull defeated',
    'boss The Stair',
  ],
  ['EXTRACTION_SURVIVAL', { survived: 'true' }, undefined],
  ['GOAL', { teamScore: -1, opponentScore: 0, scorer: 'pip' }, 'ball-football -1 – 0', 'scorer pip'],
  ['MULTIKILL', '[]', undefined],
  ['MULTIKILL', '{', undefined],
])('%s %o', (category, meta, ...line) => {
  expect(lineOf(category, meta)).toEqual(line)
})

/** The rank or the change of rank that is shown for a won match. */
function rankOf(facts: object) {
  const meta = JSON.stringify({ result: 'VICTORY', rank: 'Gold', ...facts })
  const { rank, rankChange } = toWinCard({ eventCategory: 'MATCH_RESULT', meta })
  return rankChange ?? rank
}

test('a change of rank is shown instead of the rank', () => {
  expect(rankOf({ rankBefore: 'Silver', rankAfter: 'Gold' })).toEqual({ from: 'Silver', to: 'Gold' })
  // Without the earlier rank there is no change to show, so `rank` remains.
  expect(rankOf({ rankAfter: 'Gold' })).toBe('Gold')
})
