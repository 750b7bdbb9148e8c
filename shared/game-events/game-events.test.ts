/*
 * Checks the game tables against each other and pins what the lookups and the player's settings
 * make of them. The totals are written out by hand, so adding a game or a trigger to the coverage
 * table means updating them here.
 */
import { expect, test } from 'vitest'
import { catalogueTitle, clipHandlesFor, eventRoleFor, featuresOf, loggedKeysOf } from './catalogue.ts'
import { coverageTitles } from './coverage.ts'
import { featureTitles } from './features.ts'
import { outcomeTitles } from './outcomes.ts'
import {
  armedTriggersFor,
  multikillLeastKills,
  offeredTriggersFor,
  setArmedTriggers,
  setMultikillKillCount,
  supportedGames,
  triggerOptionsFor,
} from './triggers.ts'

test('the tables cover the same games and offer the moments that they are meant to', () => {
  expect(Object.keys(coverageTitles)).toHaveLength(67)
  // Keys that are whole numbers are listed in ascending order, whatever order they were written
  // in, so this compares the set of games and not the layout of the tables.
  expect(Object.keys(featureTitles)).toEqual(Object.keys(coverageTitles))
  for (const [owGameId, { name, runtimeGated }] of Object.entries(outcomeTitles))
    expect(catalogueTitle(owGameId)).toMatchObject({ name, ...(runtimeGated && { runtimeGated }) })

  const counts: Record<string, number> = {}
  for (const { triggers } of Object.values(coverageTitles))
    for (const kind of triggers) counts[kind] = (counts[kind] ?? 0) + 1
  expect(counts).toEqual({
    multikill: 24,
    match_win: 15,
    ace: 13,
    round_win: 9,
    revive: 6,
    boss: 4,
    extraction: 3,
    goal: 2,
  })
  const names = supportedGames().map(({ name }) => name)
  expect(names).toHaveLength(28)
  // The order ignores case: by character code, "ARC Raiders" would come before "Apex Legends".
  // PEAK is missing because its row has no triggers.
  expect(names.filter((name) => /^(A|P)/.test(name))).toEqual([
    'Apex Legends',
    'ARC Raiders',
    'Palworld',
    'Path of Exile',
    'Path of Exile 2',
    "PLAYERUNKNOWN'S BATTLEGROUNDS",
  ])
})

// Every plain object inherits a member called "constructor", so that id shows that a lookup does
// not mistake it for a row.
test.each([
  ['21566', ['multikill', 'revive', 'match_win']],
  ['10826', ['multikill', 'round_win', 'match_win']],
  ['22730', ['multikill', 'ace', 'match_win']],
  ['21640', ['multikill', 'ace', 'match_win']],
  ['7314', ['multikill']],
  ['5426', []],
  ['26840', []],
  ['no such game', []],
  ['constructor', []],
])('game %s offers %j', (owGameId, offered) => {
  expect(offeredTriggersFor(owGameId)).toEqual(offered)
})

test('a game that only some machines know is listed once the platform knows it', () => {
  const listed = [undefined, new Set(['26462'])].map((supported) =>
    triggerOptionsFor({ supported }).some(({ owGameId }) => owGameId === '26462'),
  )
  expect(listed).toEqual([false, true])
})

test('choices are kept only where they differ from the default', () => {
  const chosen = { '22730': ['ace'], other: ['kill'] }
  // All three offered moments are chosen, which equals the default, so the game's entry goes. The
  // unknown name is dropped and the other game's choice stays.
  expect(setArmedTriggers(chosen, '22730', ['match_win', 'ace', 'multikill', 'nonsense'])).toEqual({ other: ['kill'] })
  // The result follows the order of the offer, not that of the choice.
  expect(setArmedTriggers({}, '22730', ['match_win', 'multikill'])).toEqual({ '22730': ['multikill', 'match_win'] })
  expect(setArmedTriggers({}, '5426', ['multikill'])).toBeUndefined()
  // Three is the default count, so choosing it removes the entry.
  expect(setMultikillKillCount({ '22730': 2 }, '22730', 3)).toEqual({})
  expect([0, 5, '2'].map((count) => setMultikillKillCount({}, '22730', count))).toEqual([
    undefined,
    undefined,
    undefined,
  ])
  expect(setMultikillKillCount({}, '21634', 2)).toBeUndefined()
  // One kill is enough for a clip, yet it is no multi-kill.
  expect(armedTriggersFor('22730', { '22730': ['multikill'] }, { '22730': 1 })).toEqual(new Set(['multikill', 'kill']))
  expect(multikillLeastKills('22730', { '22730': 1 })).toBe(2)
})

test('keys are found however they are written', () => {
  expect(eventRoleFor('10798', 'STATS', 'team_goal')).toBe('goal')
  expect(loggedKeysOf('22730').get('matchinfo/matchend')).toBe('value')
  expect(loggedKeysOf('10798').get('stats/teamgoal')).toBe('occurrence')
  expect(loggedKeysOf('7314').size).toBe(0)
  // An empty list means a known game without features, undefined an unknown game.
  expect([featuresOf('9898'), featuresOf('1')]).toEqual([[], undefined])
  expect(clipHandlesFor('1')).toEqual({ preSec: 12, postSec: 6, clusterGapSec: 10, measured: false })
})
