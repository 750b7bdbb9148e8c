/*
 * Feeds the outcome tracker with recorded matches and with short invented ones, and checks the
 * moments, contexts and verdicts that it reports. Every step sets a hand-driven clock before it
 * reaches the tracker, so the tests wait for nothing and all times are seconds from zero. The
 * recorded matches check whole sequences, and the tables and single tests after them each check
 * one rule.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { parseGepRecording } from '../../../platform/recorded-match.ts'
import { parseArrival, type Channel } from '../payload.ts'
import { createMatchOutcomeTracker } from './match-outcome-tracker.ts'

/**
 * Sets up a tracker for one game whose reports are collected in lists. A moment is noted as its
 * second and category, such as "8.05 kill", so that one comparison checks time, kind and order.
 */
function start(owGameId: string) {
  const clock = { now: 0 }
  const told: string[] = []
  const contexts: unknown[] = []
  const verdicts: string[] = []
  const tracker = createMatchOutcomeTracker({
    now: () => clock.now,
    onMode() {},
    onKillDiscarded: (_, reason) => told.push(`${clock.now / 1000} discarded: ${reason}`),
    recordRoundOver() {},
    recordMoment(_, { category, context }) {
      told.push(`${clock.now / 1000} ${category}`)
      contexts.push(context)
    },
    recordWinVerdict: ({ kind, reason }) => verdicts.push(`${kind}: ${reason}`),
  })
  // Needed first: the tracker ignores infos and events of a game that it hasn't detected.
  tracker.gameDetected(owGameId)
  const tell = (atSec: number, channel: Channel, path: string, value: unknown = '') => {
    // The tracker reads the clock while it handles the step, so the time must be set before the
    // call.
    clock.now = atSec * 1000
    const [scope = '', key = ''] = path.split('/')
    if (channel === 'new-game-event') tracker.event(owGameId, scope, key, value)
    else tracker.info(owGameId, scope, key, value)
  }
  return {
    tracker,
    told,
    contexts,
    verdicts,
    event: (atSec: number, path: string, value?: unknown) => tell(atSec, 'new-game-event', path, value),
    info: (atSec: number, path: string, value?: unknown) => tell(atSec, 'new-info-update', path, value),
  }
}

// Each row gives the recording, the game, the expected moments and the expected verdicts. The kill
// at second 34 is discarded because the player had died in that round more than half a second
// earlier.
test.each([
  [
    'counter-strike',
    '22730',
    // The win is told when the game shows it, a second before the match ends.
    ['8.05 kill', '11.05 kill', '14.05 kill', '28.05 kill', '34 discarded: dead', '200 match_win'],
    ['recorded: won'],
  ],
  [
    'rocket-league',
    '10798',
    ['12 goal', '48 goal', '60 match_win'],
    ['recorded: won on the scoreline (tally 2-1, scoreboard 2-1, started true)'],
  ],
  ['escape-from-tarkov', '21634', ['20 kill', '45.5 extraction'], []],
])('the moments of the match %s', (name, owGameId, moments, verdicts) => {
  const match = start(owGameId)
  const text = readFileSync(new URL(`../../../platform/matches/${name}.ndjson`, import.meta.url), 'utf8')
  for (const line of parseGepRecording(text)) {
    if (line.kind !== 'arrival') continue
    const channel = line.channel as Channel
    const arrival = parseArrival(channel, line.payload)
    // Put together as a path because the helpers take one and split it again at the slash.
    const path = `${arrival?.scope}/${arrival?.key}`
    if (channel === 'new-game-event') match.event(line.monoMs / 1000, path, arrival?.value)
    else match.info(line.monoMs / 1000, path, arrival?.value)
  }
  expect(match.told).toEqual(moments)
  expect(match.verdicts).toEqual(verdicts)
})

/**
 * The channel is also the name of the helper to call, which lets a loop write match[channel](...).
 */
type Step = readonly [channel: 'event' | 'info', atSec: number, path: string, value?: unknown]
/**
 * All goals fall in second 1, and the tally must still count each of them: goals(2, 1) has to give
 * a teamScore of 2 further down.
 */
const goals = (own: number, theirs: number): Step[] => [
  ...Array.from({ length: own }, (): Step => ['event', 1, 'stats/teamGoal']),
  ...Array.from({ length: theirs }, (): Step => ['event', 1, 'stats/opposingTeamGoal']),
]
/**
 * Scores go by team number and don't say which team is the player's. They come in second 2, after
 * the goals.
 */
const scoreboard = (one: number, two: number): Step[] => [
  ['info', 2, 'teamsScore/team1_score', String(one)],
  ['info', 2, 'teamsScore/team2_score', String(two)],
]
const kickOff: Step = ['event', 0, 'match/matchStart']
const finalWhistle: Step = ['event', 300, 'match/matchEnd']
const matchStart: Step = ['event', 0, 'match_info/match_start']
const outcome = (atSec: number, value: string): Step => ['info', atSec, 'match_info/match_outcome', value]
const matchEnd = (atSec: number): Step => ['event', atSec, 'match_info/match_end']

// The expected kinds show the rules for a win. In one game 120 seconds are too short and 180 are
// enough. A win told after the match has ended comes too late. A tally of 1-3 agrees with a
// scoreboard of 3-1, since the teams may be in either order, but 2-1 doesn't agree with 4-1, and
// then nobody has won. Without the kick-off the tally isn't trusted either.
test.each<[string, string, Step[], string[]]>([
  ['a win after two minutes', '22730', [matchStart, outcome(120, 'win'), matchEnd(121)], ['too-short']],
  ['a win after three minutes', '22730', [matchStart, outcome(180, 'win'), matchEnd(181)], ['recorded']],
  ['a loss', '21640', [matchStart, outcome(120, 'defeat'), matchEnd(121)], ['loss']],
  ['an end without a word', '21640', [matchStart, matchEnd(121), outcome(150, 'win')], ['no-outcome', 'late-outcome']],
  ['a win that comes with the end', '10826', [['event', 9, 'match/matchOutcome', 'victory']], ['recorded']],
  ['a draw', '10798', [kickOff, ...goals(2, 2), finalWhistle], ['no-outcome']],
  ['a scoreboard in the other order', '10798', [kickOff, ...goals(1, 3), ...scoreboard(3, 1), finalWhistle], ['loss']],
  [
    'a scoreboard that says otherwise',
    '10798',
    [kickOff, ...goals(2, 1), ...scoreboard(4, 1), finalWhistle],
    ['no-outcome'],
  ],
  ['a match joined midway', '10798', [...goals(2, 1), finalWhistle], ['no-outcome']],
])('%s', (_, owGameId, steps, kinds) => {
  const match = start(owGameId)
  for (const [channel, atSec, path, value] of steps) match[channel](atSec, path, value)
  // Only the kind before the colon is compared, so the wording of the reasons may change.
  expect(match.verdicts.map((verdict) => verdict.split(':')[0])).toEqual(kinds)
  // A recorded verdict must come with exactly one moment, and the other verdicts with none.
  expect(match.told.filter((moment) => moment.endsWith('match_win'))).toHaveLength(kinds.includes('recorded') ? 1 : 0)
})

/**
 * Kim is in the list to show that the rank is taken from the player's own entry.
 */
const ranks = (rank: string, before: number, after: number) =>
  JSON.stringify([
    { name: 'Robin', rank, prevMMR: before, newMMR: after },
    { name: 'Kim', rank: 'Gold' },
  ])

test('a won match carries its facts, and the rank that it brought', () => {
  const match = start('10798')
  // The name comes first, so that the player's entry in the rank lists can be recognised.
  match.info(0, 'me/name', 'Robin')
  match.info(0, 'playersInfo/players_rank', ranks('Silver III', 480, 490))
  for (const [channel, atSec, path, value] of [kickOff, ...goals(2, 1)]) match[channel](atSec, path, value)
  match.info(200, 'playersInfo/players_rank', ranks('Gold I', 490, 501))
  match.event(300, 'match/matchEnd')
  // The goals are moments too, so the win is the last context.
  expect(match.contexts.at(-1)).toMatchObject({
    teamScore: 2,
    opponentScore: 1,
    rankBefore: 'Silver III',
    rankAfter: 'Gold I',
  })
})

// The event at 11 comes one second after the line in the feed and pairs with it. The one at 13 is
// more than 1.5 seconds away from both and is a new kill. At 11.2 somebody else is the attacker.
test('a kill that comes as an event and in the feed counts once', () => {
  const match = start('21566')
  match.info(0, 'me/name', 'Robin')
  match.event(10, 'kill_feed/kill', { attackerName: 'Robin', attacker: 'Robin#1', victim: 'Kim' })
  match.event(11, 'kill/kill', '1')
  match.event(11.2, 'kill_feed/kill', { attacker: 'Kim', victim: 'Lee' })
  match.event(13, 'kill/kill', '2')
  expect(match.told).toEqual(['10 kill', '13 kill'])
})

test('an extraction that failed is no moment', () => {
  const match = start('27168')
  // The index gives the time, so the three failures fall at 0, 10 and 20 seconds and must leave no
  // moment.
  for (const [index, value] of ['failed', 'failure', { success: false }, 'success', ''].entries())
    match.event(index * 10, 'match_info/extraction', value)
  match.event(50, 'match_info/extraction_failed', true)
  expect(match.told).toEqual(['30 extraction', '40 extraction'])
})

test('a moment knows the match around it', () => {
  const match = start('22730')
  match.info(0, 'match_info/pseudo_match_id', 'one')
  match.info(0, 'live_data/map_name', 'harbor')
  // With 12 of 13 points the next one wins the match, hence matchPoint.
  match.info(1, 'live_data/score', { ours: 12, theirs: 3, score_limit: 13 })
  const players = [
    { name: 'Robin', is_local: true, team: 'A', alive: true },
    { name: 'Kim', team: 'B', alive: true },
    { name: 'Lee', team: 'B', alive: true },
  ]
  match.info(1, 'match_info/roster', JSON.stringify(players))
  match.event(2, 'kill/kill', '1')
  // Score and roster are records, so only what is worked out from them appears here. The id is
  // left out of contexts on purpose.
  expect(match.contexts).toEqual([{ map: 'harbor', matchPoint: true, clutchSize: 2 }])
  expect(match.tracker.currentMatch('22730')).toEqual({ startedAt: 0, id: 'one' })
  // A changed id ends the first match and starts the second at once, without any event between
  // them.
  match.info(5, 'match_info/pseudo_match_id', 'two')
  match.event(100, 'match_info/match_end')
  expect(match.tracker.currentMatch('22730')).toEqual({ startedAt: 5_000, id: 'two' })
  // This event serves to move the clock to 200 seconds after the end, past the two minutes for
  // which an ended match can be asked for.
  match.event(300, 'kill/kill', '1')
  expect(match.tracker.currentMatch('22730')).toBeUndefined()
})

// A single info is enough, before any match has started. The rows cover a mode with endless
// respawns, the warm-up phase, and practice modes given as JSON or as an internal name.
test.each([
  ['22730', 'live_data/mode_name', 'deathmatch', true],
  ['22730', 'live_data/mode_name', 'competitive', false],
  ['22730', 'live_data/game_phase', 'warmup', true],
  ['21640', 'match_info/game_mode', '{"mode":"range"}', true],
  ['21566', 'match_info/game_mode', '#PL_FIRINGRANGE', true],
])('free play in %s: %s = %s', (owGameId, path, value, isFree) => {
  const match = start(owGameId)
  match.info(0, path, value)
  expect(match.tracker.isFreePlay(owGameId)).toBe(isFree)
})

test('map and mode hold for the match that begins after them, and no longer', () => {
  const match = start('21566')
  match.info(0, 'match_info/game_mode', '#PL_FIRINGRANGE')
  match.event(20, 'match_state/match_start')
  expect(match.tracker.isFreePlay('21566')).toBe(true)
  match.event(60, 'match_state/match_end')
  match.info(70, 'match_info/map', 'canyon')
  match.event(90, 'match_state/match_start')
  // The end at 60 has cleared the practice mode, while the map told at 70 is kept for this match.
  expect(match.tracker.isFreePlay('21566')).toBe(false)
  match.info(200, 'match_info/victory', 'true')
  match.event(201, 'match_state/match_end')
  expect(match.contexts).toMatchObject([{ mapName: 'canyon' }])
})

test('of a second match, too, map and mode may come before its start and its id', () => {
  const match = start('21640')
  for (const [beginsAt, map, id] of [
    [0, 'triad', 'one'],
    [100, 'ascent', 'two'],
  ] as const) {
    match.info(beginsAt, 'match_info/game_mode', '{"mode":"bomb","ranked":"1"}')
    match.info(beginsAt, 'match_info/map', map)
    match.event(beginsAt + 3, 'match_info/match_start')
    // The new id comes after map, mode and start. Its change ends a match once more, and that must
    // not clear what was told for this one.
    match.info(beginsAt + 4, 'match_info/pseudo_match_id', id)
    // Less than 90 seconds of play are enough for a win here, so the shortest length depends on
    // the game.
    match.info(beginsAt + 90, 'match_info/match_outcome', 'victory')
    match.event(beginsAt + 91, 'match_info/match_end')
  }
  // The map is as the game told it, and mapName is the name that players know. The lists must be
  // equally long, so an extra moment would fail the test.
  expect(match.contexts).toMatchObject([
    { map: 'triad', mapName: 'Haven', gameMode: 'Competitive' },
    { map: 'ascent', mapName: 'Ascent', gameMode: 'Competitive' },
  ])
})

test('a player who has changed names in a match is known by both', () => {
  const match = start('21566')
  match.info(0, 'me/name', 'Robin')
  match.info(5, 'me/name', 'Robin II')
  // The old name still counts five seconds after the change.
  match.event(10, 'kill_feed/kill', { attacker: 'Robin', victim: 'Kim' })
  match.event(15, 'kill_feed/kill', { attacker: 'Robin II', victim: 'Lee' })
  expect(match.told).toEqual(['10 kill', '15 kill'])
})
