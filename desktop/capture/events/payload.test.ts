/*
 * Pins down how raw game data is read: redaction, outcomes, event kinds, names, numbers, context
 * fields and rosters. Most cases are tables of input and expected reading, with the mixed
 * spellings and types that games send.
 */
import { expect, test } from 'vitest'
import { contextFieldFor, contextValue } from './match-fields.ts'
import { parseArrival, readNumber } from './payload.ts'
import { redact, redactArrival } from './redaction.ts'
import { rosterStanding } from './roster.ts'
import { classifyEvent, outcomeOf, sameName } from './vocabulary.ts'

test('secrets are hidden, wherever they stand', () => {
  expect(redactArrival({ scope: 'me', key: 'auth_token', value: 'abc' })).toBe('<redacted>')
  // Under a secret key only text is hidden; a number stays.
  expect(redactArrival({ scope: 'me', key: 'auth_token', value: 7 })).toBe(7)
  // A secret scope hides the whole value, though the key is harmless and the value an object.
  expect(redactArrival({ scope: 'Credentials', key: 'name', value: { user: 'a' } })).toBe('<redacted>')
  // JSON inside a string is searched as well, and the result is a string again.
  expect(redact('{"user":"a","login":[{"Pass_Word":1,"password":"x"}]}')).toBe(
    '{"user":"a","login":[{"Pass_Word":1,"password":"<redacted>"}]}',
  )
  expect(redact({ category: 'me', key: 'session_token', value: 'x' })).toEqual({
    category: 'me',
    key: 'session_token',
    value: '<redacted>',
  })
  const harmless = { list: [{ name: 'a' }], text: '[1, 2]' }
  // toBe compares identity: with nothing to hide, the same object comes back and not a copy.
  expect(redact(harmless)).toBe(harmless)
  const endless: Record<string, unknown> = {}
  // An object that contains itself must come to an end, and the result must be fit for JSON.
  endless['self'] = endless
  expect(JSON.stringify(redact(endless))).toContain('<redacted>')
})

// A victory of 0 is a loss, but a defeat of 0 is no win, only unknown. A draw counts as a loss.
test.each([
  ['victory', 1, 'win'],
  ['victory', 0, 'loss'],
  ['match_lost', 1, 'loss'],
  ['match_lost', true, 'loss'],
  ['defeat', '0', 'unknown'],
  ['defeat', false, 'unknown'],
  ['match_outcome', 'Victory', 'win'],
  ['match_outcome', 'draw', 'loss'],
  ['match_outcome', '', 'unknown'],
] as const)('%s = %j is a %s', (key, value, outcome) => {
  expect(outcomeOf(key, value, 'info')).toBe(outcome)
})

const self = { nicknames: ['Robin'] }
// The kill feed rows turn on who the attacker is: "robin#EU1" is Robin despite the case and the
// tag, while Robin as the victim gives nothing. A boss counts once beaten, not when the fight
// starts.
test.each([
  ['kill', 'kill', '3', 'kill'],
  ['kill', 'headshot', '1', undefined],
  ['kill', 'double_kill', '1', undefined],
  ['match_info', 'tripleKill', '', 'multikill'],
  ['kill_feed', 'kill', { attacker: { name: 'robin#EU1' }, victim: 'Kim' }, 'kill'],
  ['kill_feed', 'kill', { attacker: 'Kim', victim: 'Robin' }, undefined],
  ['match_info', 'knockout_assist', '', undefined],
  ['match_info', 'boss_fight', 'started', undefined],
  ['match_info', 'boss_fight', 'won', 'boss'],
  ['match_info', 'exfil', 'failed', undefined],
  ['stats', 'opposingTeamGoal', '', undefined],
  ['stats', 'teamGoal', '', 'goal'],
])('%s/%s %j is %s', (feature, key, value, category) => {
  expect(classifyEvent(feature, key, value, self)?.category).toBe(category)
})

test('names, numbers and arrivals are read as games write them', () => {
  // The part from the last # is a tag and is ignored, but a leading # belongs to the name: "#1
  // Kim" and "#1 Lee" stay different.
  expect([
    sameName('Robin#EU1', ' robin'),
    sameName('Robin #EU1', 'ROBIN'),
    sameName('#1さくら#JP1', '#1さくら'),
  ]).toEqual([true, true, true])
  expect([sameName('', '#1'), sameName('#1 Kim', '#1 Lee')]).toEqual([false, false])
  // Exponents are read only with "any", and a count has to be whole.
  expect([
    readNumber('12'),
    readNumber('1e3'),
    readNumber('1e3', 'any'),
    readNumber(''),
    readNumber('2.5', 'count'),
  ]).toEqual([12, undefined, 1000, undefined, undefined])
  expect(parseArrival('new-game-event', '{"feature":"kill","name":"kill","data":2}')).toEqual({
    scope: 'kill',
    key: 'kill',
    value: 2,
  })
  expect([parseArrival('new-info-update', { feature: 'kill' }), parseArrival('new-info-update', null)]).toEqual([
    undefined,
    undefined,
  ])
})

const described = (key: string, value: unknown, game = '21640') => {
  const field = contextFieldFor(key)
  return field && [field, contextValue(game, field, value)]
}

test('a match is described in the words of its players', () => {
  expect(described('map', 'triad')).toEqual(['mapName', 'Haven'])
  expect(described('game_mode', '{"mode":"bomb","custom":false,"ranked":"1"}')).toEqual(['gameMode', 'Competitive'])
  // A bare number is no map name: the field is recognised, but its value stays undefined.
  expect(described('map_name', '12345', '1')).toEqual(['mapName', undefined])
  expect(described('eliminations', '12', '1')).toEqual(['kills', 12])
  // A key that every object inherits must not pass for a known field.
  expect(described('constructor', 'x')).toBeUndefined()
})

test('a roster tells who still stands only when it tells it of everybody', () => {
  const players = [
    { name: 'Robin', is_local: '1', team: 1, alive: true },
    { name: 'Sam', team: 1, is_dead: true },
    { name: 'Kim', team: 0, alive: 'true' },
    { name: 'Lee', team: 0, alive: 1 },
  ]
  // The player counts among the allies: Robin stands and Sam is dead, which makes one. The flags
  // come as true, "true", 1 and "1".
  expect(rosterStanding(JSON.stringify(players))).toEqual({ enemiesAlive: 2, alliesAlive: 1, localAlive: true })
  expect(rosterStanding({ a: players[0], b: players[2] })).toEqual({
    enemiesAlive: 1,
    alliesAlive: 1,
    localAlive: true,
  })
  // Max has no team, so one incomplete row makes the whole count unknown.
  expect(rosterStanding([...players, { name: 'Max', alive: true }])).toBeUndefined()
})
