/*
 * Calls the watch's monitor and overlay callbacks by hand, in the order in which a game would
 * cause them, and compares what reaches the recorder with what reaches the other listeners. No
 * monitor, sidecar or overlay runs, so the watch's state comes from these calls alone. `calls`
 * holds the recorder's side and `happened` everything else.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { RecorderService } from '../recorder/recorder-service.ts'
import type { ForegroundWindow } from './game-monitor.ts'
import { createGameWatch } from './game-watch.ts'

const game: ForegroundWindow = { processName: 'game.exe', title: 'Game', isGame: true, fullscreen: true, pid: 7 }

beforeEach(() => void vi.spyOn(console, 'log').mockImplementation(() => undefined))
afterEach(() => void vi.restoreAllMocks())

/**
 * Rejects on each call, so a lookup that did not catch the failure would fail the test.
 */
const down = () => Promise.reject(new Error('the sidecar does not run'))

/** A watch whose sidecar does not run and whose overlay has not started. */
function watch(recorder?: RecorderService) {
  const happened: string[] = []
  // Takes two calls: the first names the event and the second records it. `undo` makes both at
  // once, so its entry is there as soon as the game is left.
  const tell = (what: string) => () => void happened.push(what)
  const gameWatch = createGameWatch({
    recorder: () => recorder,
    overlay: () => undefined,
    sidecar: { isAvailable: () => false, foreground: down, windowAlive: down },
    // With no overlay name and no held window, the session is an object whose game is undefined.
    // That still counts as `playing`; only null is `not playing`.
    heldGameWindow: () => undefined,
    discord: { setSession: () => undefined, refresh: () => undefined },
    nowPlaying: { setSession: (session) => void happened.push(session ? 'playing' : 'not playing') },
    placement: { poll: async () => undefined, undo: async () => tell('window back')() },
    news: {
      armedChanged: tell('armed'),
      gameLaunched: tell('launched'),
      gameLeft: () => {},
      elevationBlocked: tell('blocked'),
    },
    showHotkeyHint: tell('hint'),
    onEntered: tell('entered'),
    onPlaying: () => undefined,
    onLeft: tell('left'),
    onGameExit: tell('exit'),
  })
  return { gameWatch, happened }
}

test('the recorder follows the game, from entering to leaving', async () => {
  const calls: string[] = []
  // A method left out here is undefined, and calling it throws. A test that asks `isPlaying` would
  // have to add `isBufferArmed`.
  const recorder = {
    arm: (window) => calls.push(`arm ${window?.processName}`),
    disarm: () => calls.push('disarm'),
    rearmCaptureSource: () => calls.push('replan'),
    armedWindowExecutable: () => 'Game.exe',
    armedCaptureMode: () => ({ executable: 'game.exe', fullscreen: false }),
  } as Partial<RecorderService> as RecorderService
  const { gameWatch, happened } = watch(recorder)

  gameWatch.monitor.onInGameChanged(true, game)
  // The stub says `Game.exe`, so neither case nor a trailing space may matter in the comparison.
  expect([gameWatch.isInGame(), gameWatch.monitor.isBufferScopedTo('GAME.EXE ')]).toEqual([true, true])
  await gameWatch.monitor.whileInGame(game)
  // The stub goes on reporting a windowed capture of a fullscreen game, yet both looks together
  // may cause only one `replan`.
  await gameWatch.monitor.whileInGame(game)
  gameWatch.monitor.onInGameChanged(false)
  expect(calls).toEqual(['arm game.exe', 'replan', 'disarm'])
  expect(happened).toEqual(['entered', 'playing', 'launched', 'left', 'not playing', 'window back'])
})

test('clipping switched off and on again records the game, not the settings in front of it', async () => {
  const calls: string[] = []
  const recorder = {
    arm: (window) => calls.push(`arm ${window?.processName}`),
    disarm: () => calls.push('disarm'),
    armedWindowExecutable: () => undefined,
    armedCaptureMode: () => undefined,
  } as Partial<RecorderService> as RecorderService
  const { gameWatch } = watch(recorder)

  // Arms nothing, since no game has been entered yet. The first `arm` comes from entering.
  gameWatch.clippingSwitched(true)
  gameWatch.monitor.onInGameChanged(true, game)
  // A window that is no game does not replace the remembered one, so switching on again arms
  // `game.exe`. A replan here would throw, as the stub has no `rearmCaptureSource`.
  await gameWatch.monitor.whileInGame({ processName: 'kestova.exe', title: 'Settings', isGame: false })
  gameWatch.clippingSwitched(false)
  gameWatch.clippingSwitched(true)
  expect(calls).toEqual(['arm game.exe', 'disarm', 'arm game.exe'])
})

test('without a service around it, the watch still tells whether a game runs', async () => {
  const { gameWatch } = watch()
  gameWatch.monitor.onInGameChanged(true)
  await gameWatch.monitor.whileInGame(game)
  // The foreground lookup fails and there is no active game, so nothing is armed and the monitor's
  // verdict stands.
  await gameWatch.overlay.onActiveGameChanged()
  expect(gameWatch.isGameInFront()).toBe(true)
  gameWatch.monitor.onInGameChanged(false)
  expect(gameWatch.isInGame()).toBe(false)
})
