/*
 * Feeds rows of polls to the foreground tests and checks on which poll each one fires. All three
 * keep state between polls, so the order within a row matters and every test creates its own.
 */
import { expect, test } from 'vitest'
import type { ForegroundWindow } from './game-monitor.ts'
import { createFullscreenFlip, createInjectionBlockedReturn, createWindowGone } from './foreground-tests.ts'

const front = (processName: string, fullscreen?: boolean): ForegroundWindow => ({
  processName,
  title: '',
  isGame: true,
  ...(fullscreen !== undefined && { fullscreen }),
})

test.each([
  ['comes back', ['chat', 'Game.exe', 'chat', 'game.exe'], [false, true, false, false]],
  ['was in front from the start', ['game.exe', 'chat', 'game.exe'], [false, false, false]],
])('a game that could not be drawn into %s', (_, programs, fired) => {
  const test1 = createInjectionBlockedReturn()
  const game = { executable: 'game.exe', pid: 1, injectionBlocked: true, oopo: false }
  // The first poll only records where the game is. Later it fires on the first return, regardless
  // of letter case, and not on the next one.
  expect(programs.map((name) => test1.note(game, front(name)))).toEqual(fired)
})

test('a change of display mode counts once it lasts for two polls', () => {
  const flip = createFullscreenFlip()
  const armed = { executable: 'game.exe', fullscreen: false }
  // The second poll shows the armed mode and breaks the streak, so the fourth is the first to fire
  // and the fifth stays silent. The sixth resets, which lets the eighth fire again.
  const polls = [true, false, true, true, true, false, true, true]
  expect(polls.map((fullscreen) => flip.note(armed, front('game.exe', fullscreen)))).toEqual([
    false,
    false,
    false,
    true,
    false,
    false,
    false,
    true,
  ])
  expect(flip.note(undefined, front('game.exe', true))).toBe(false)
})

test('a lost window is reported once, and never on a guess', async () => {
  // The undefined answer starts the count anew, so the third and fourth polls make the pair, and
  // the fifth doesn't repeat the report.
  const answers: (boolean | undefined)[] = [false, undefined, false, false, false]
  const gone = createWindowGone({
    armedExecutable: () => 'game.exe',
    activeGame: () => undefined,
    windowAlive: async () => answers.shift(),
  })
  const reports = []
  for (let poll = 0; poll < 5; poll += 1) reports.push(await gone.note(true))
  expect(reports).toEqual([undefined, undefined, undefined, 'game.exe', undefined])
})
