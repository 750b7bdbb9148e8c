/*
 * Drives the overlay service with a scripted overlay and fake timers. `start` builds both and
 * collects the service's callbacks and its answers to launches in one list, `happened`, so that
 * their order can be checked too. The service sits in a shared variable, which lets the hook after
 * each test stop it before the real timers return.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { OverlayGameInfo } from '../../platform/game-platform.ts'
import { createScriptedOverlay, createScriptedPackageSet } from '../../platform/scripted.ts'
import { startOverlayService, type OverlayService } from './overlay-service.ts'

const game: OverlayGameInfo = { name: 'Game', id: 5, processInfo: { pid: 7, fullPath: 'C:\\Games\\game.exe' } }
const other: OverlayGameInfo = { name: 'Other', id: 6, processInfo: { pid: 8, fullPath: '/games/other' } }

let service: OverlayService | undefined
beforeEach(() => {
  vi.useFakeTimers()
  for (const level of ['log', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => undefined)
})
afterEach(() => {
  service?.stop()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

function start() {
  const scripted = createScriptedOverlay({ gameHeight: 765 })
  const happened: string[] = []
  // Works in two steps: `tell('exit')` makes the callback, and the entry is added when the service
  // calls it.
  const tell = (what: string) => () => void happened.push(what)
  service = startOverlayService({
    packages: createScriptedPackageSet({ overlay: scripted.package }).package,
    bannerPage: 'banner.html',
    tempFolder: '/tmp',
    ffmpegPath: () => undefined,
    developerTools: false,
    onGameEnter: tell('entered'),
    // The name is looked up during the call, which shows that the old game still counts as the
    // active one at that moment.
    beforeGameChange: () => happened.push(`last of ${service?.getActiveGameName()}`),
    onActiveGameChanged: tell('changed'),
    onGameIdentified: tell('identified'),
    onGameExit: tell('exit'),
    onElevationBlocked: (name) => happened.push(`blocked ${name}`),
  })
  if (!service) throw new Error('the overlay service is missing')
  const launch = (info: OverlayGameInfo) =>
    scripted.emit('game-launched', { inject: tell('inject'), dismiss: tell('dismiss') }, info)
  return { ...scripted, service, happened, launch }
}

test('a game is followed from its launch to its own exit; others come and go', async () => {
  const { service: overlay, happened, launch, emit } = start()
  // A launcher leaves no trace: `identified` and `inject` below come from the launch of `game`.
  launch({ ...other, type: 'Launcher' })
  launch(game)
  emit('game-injected', game)
  // This is the full wait between the injection and `onGameEnter`; with less, `entered` would be
  // missing.
  await vi.advanceTimersByTimeAsync(4_000)
  // `splice(0)` also empties the list, so the check at the end sees just what happens from here
  // on.
  expect(happened.splice(0)).toEqual(['identified', 'inject', 'entered'])
  expect(overlay.getActiveGameProcess()).toEqual({
    pid: 7,
    executable: 'game.exe',
    injectionBlocked: false,
    oopo: false,
  })

  // The exit names pid 8 while pid 7 is active, so it is passed over.
  emit('game-exit', other, false)
  expect([overlay.isGameDetected(), overlay.isGameInjected()]).toEqual([true, true])
  launch(other)
  expect([overlay.getActiveGameName(), overlay.isGameInjected()]).toEqual(['Other', false])
  // Now pid 8 is active, so this exit is the one passed over, and the single `exit` comes from the
  // line after it.
  emit('game-exit', game, true)
  emit('game-exit', other, false)
  expect(happened).toEqual(['last of Game', 'changed', 'inject', 'exit'])
  expect([overlay.isGameDetected(), overlay.getActiveGameName()]).toEqual([false, undefined])
})

// The id 254,823 is not in the guarded list itself, but without its last digit it is 25,482, which
// is.
test.each([
  ['a guard against cheats', { id: 254_823 }],
  ['no support', { supported: false }],
])('the overlay stays out of a game with %s', (_, more) => {
  const { service: overlay, happened, launch } = start()
  launch({ ...game, ...more })
  expect(happened).toEqual(['identified', 'dismiss'])
  expect(overlay.getActiveGameProcess()?.injectionBlocked).toBe(true)
})

test('a game with more rights is told once, until another game comes', () => {
  const { service: overlay, happened, launch, emit } = start()
  launch(game)
  emit('game-injection-error', game, new Error('Process is Elevated'))
  emit('game-injection-error', game, 'elevated')
  // The first two entries are `identified` and `inject` from the launch. Both errors speak of
  // elevation, one as an Error and one as plain text, but the second finds the game already
  // marked.
  expect(happened.slice(2)).toEqual(['blocked Game'])
  expect(overlay.getElevationBlockedGame()).toBe('Game')
  launch(other)
  expect(overlay.isElevationBlocked()).toBe(false)
})

test('of two banners the second stays, for five seconds or until it is closed', async () => {
  const { service: overlay, windows, callsOf, launch, emit } = start()
  expect(await overlay.showBanner({})).toBe('unavailable')
  launch(game)
  emit('game-injected', game)
  // Both calls start before either has its window. When the first gets its window it is already
  // outdated, so it closes it without loading a page.
  const both = Promise.all([overlay.showBanner({ mode: 'clip-taken' }), overlay.showBanner({ hotkey: 'F9' })])
  expect(await both).toEqual(['cancelled', 'shown'])
  expect(windows).toMatchObject([{ closed: true }, { query: { hotkey: 'F9' }, shown: true, closed: false }])
  // The y of 300 is the scripted game height of 765 less the banner's height, halved and rounded.
  expect(callsOf('createWindow')[0]).toMatchObject([{ name: 'kestova-banner-1', x: 0, y: 300 }])
  await vi.advanceTimersByTimeAsync(5_000)
  expect(windows[1]?.closed).toBe(true)

  await overlay.showBanner({ hotkey: 'F9', persist: '1' })
  await vi.advanceTimersByTimeAsync(60_000)
  expect([windows[2]?.closed, overlay.closeBanner(), overlay.closeBanner()]).toEqual([false, true, false])
})

test('a frame that never comes is given up after ten seconds', async () => {
  const { service: overlay, script, launch, emit } = start()
  launch(game)
  emit('game-injected', game)
  // The write never settles, so the time limit alone ends the wait and the missing ffmpeg path
  // plays no part.
  script.takeScreenshot = 'never'
  const frame = overlay.takeScreenshot()
  await vi.advanceTimersByTimeAsync(10_000)
  expect(await frame).toBeUndefined()
})
