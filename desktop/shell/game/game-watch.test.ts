/*
 * Drives createGameWatch with hand-made neighbours and checks which calls reach them and in which
 * order. The watch helper gathers the news, the entry callback and the undoing of the window
 * placement in one list, while the first test keeps the recorder's calls in a list of its own. The
 * second test passes no service at all.
 */
import { expect, test, vi } from 'vitest'
import type { ForegroundWindow, Neighbours, Recorder } from '../neighbours.ts'
import { createGameWatch } from './game-watch.ts'

const game: ForegroundWindow = { processName: 'game.exe', title: 'Game', isGame: true, fullscreen: true, pid: 7 }

function watch(neighbours: Neighbours) {
  const happened: string[] = []
  const tell = (what: string) => () => void happened.push(what)
  const gameWatch = createGameWatch({
    neighbours,
    placement: { poll: async () => undefined, undo: async () => tell('window back')() },
    news: { armedChanged: tell('armed'), gameLaunched: tell('launched'), elevationBlocked: tell('blocked') },
    onEntered: tell('entered'),
  })
  return { gameWatch, happened }
}

test('the recorder follows the game, from entering to leaving', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => undefined)
  const calls: string[] = []
  const recorder = {
    arm: (window) => calls.push(`arm ${window?.processName}`),
    disarm: () => calls.push('disarm'),
    rearmCaptureSource: () => calls.push('replan'),
    armedWindowExecutable: () => 'Game.exe',
    // The armed mode is windowed while the game's window is fullscreen; this mismatch leads to the
    // replan.
    armedCaptureMode: () => ({ executable: 'game.exe', fullscreen: false }),
  } as Partial<Recorder> as Recorder
  const { gameWatch, happened } = watch({ recorder })

  gameWatch.monitor.onInGameChanged(true, game)
  // The match ignores letter case and a trailing space: 'Game.exe' is armed, 'GAME.EXE ' is asked
  // for.
  expect([gameWatch.isInGame(), gameWatch.monitor.isBufferScopedTo('GAME.EXE ')]).toEqual([true, true])
  await gameWatch.monitor.whileInGame(game)
  // A second round with the same mismatch must not add another replan.
  await gameWatch.monitor.whileInGame(game)
  gameWatch.monitor.onInGameChanged(false)
  expect(calls).toEqual(['arm game.exe', 'replan', 'disarm'])
  expect(happened).toEqual(['launched', 'entered', 'window back'])
  vi.restoreAllMocks()
})

test('without any service around it, the watch still tells whether a game runs', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => undefined)
  const { gameWatch } = watch({})
  gameWatch.monitor.onInGameChanged(true)
  await gameWatch.monitor.whileInGame(game)
  await gameWatch.overlay.onActiveGameChanged()
  expect(gameWatch.isGameInFront()).toBe(true)
  gameWatch.monitor.onInGameChanged(false)
  expect(gameWatch.isInGame()).toBe(false)
  vi.restoreAllMocks()
})
