/*
 * Runs the real monitor on fake time against a pretended desktop. Tests change the flags of
 * `world` between polls; the monitor reads them at its next look, and its callbacks append to
 * `happened`, where order counts. The first look begins inside `watch`, at 0 s, so its window has
 * to be passed in rather than set afterwards.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { startGameMonitor, type ForegroundWindow, type GameMonitor } from './game-monitor.ts'

const game: ForegroundWindow = { processName: 'game.exe', title: 'Game', isGame: true, hwnd: 1, pid: 10 }
/**
 * A swap is told by a changed pid, so a new name alone would not count as another game.
 */
const otherGame: ForegroundWindow = { ...game, processName: 'other.exe', hwnd: 2, pid: 20 }
const desktop: ForegroundWindow = { processName: 'browser.exe', title: 'News', isGame: false, hwnd: 3, pid: 30 }

let monitor: GameMonitor
beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  // The interval belongs to the fake clock, so it has to be cleared before the real timers return.
  monitor.stop()
  vi.useRealTimers()
})

function watch(first: ForegroundWindow) {
  const world = {
    front: first,
    sidecar: true,
    answers: true,
    overlay: false,
    scoped: false,
    windowAlive: true,
    running: true,
    busy: false,
  }
  const happened: string[] = []
  monitor = startGameMonitor({
    sidecar: {
      isAvailable: () => world.sidecar,
      foreground: () => (world.answers ? Promise.resolve(world.front) : Promise.reject(new Error('timed out'))),
      windowAlive: async () => world.windowAlive,
    },
    isBusy: () => world.busy,
    overlaySeesGame: () => world.overlay,
    isOverlayGame: () => false,
    isBufferScopedTo: () => world.scoped,
    isProcessRunning: () => world.running,
    onInGameChanged: (entered) => happened.push(entered ? 'entered' : 'left'),
    whileInGame() {},
    onSessionGameChanged: ({ processName }) => happened.push(`now ${processName}`),
    onGameInViewChanged: (isInView) => happened.push(isInView ? 'in view' : 'out of view'),
    bannerFallback: () => happened.push('hint'),
  })
  return { world, happened }
}
/**
 * The async variant lets promises settle between timers. Otherwise a look would still be waiting
 * for the sidecar, and the next poll would be skipped.
 */
const polls = (count: number) => vi.advanceTimersByTimeAsync(count * 2_000)

test('one look away is forgiven, the second leaves the game', async () => {
  const { world, happened } = watch(game)
  await polls(1)
  world.front = desktop
  await polls(1)
  expect(happened).toEqual(['in view', 'entered', 'out of view'])
  // The second miss falls at 6 s, after the hint at 5 s, so `left` is the last entry.
  await polls(1)
  expect(happened.at(-1)).toBe('left')
})

test('while a screenshot is cropped only the end of the game counts', async () => {
  const { world, happened } = watch(game)
  await polls(1)
  Object.assign(world, { busy: true, front: desktop })
  await polls(5)
  expect(happened).not.toContain('left')
  // Busy polls ask only for the process and the overlay, but they share the count of misses, so it
  // still takes two of them to leave.
  world.running = false
  await polls(2)
  expect(happened).toContain('left')
})

test('a game in the background is still being played while the buffer records its living window', async () => {
  const { world, happened } = watch(game)
  await polls(1)
  Object.assign(world, { front: desktop, scoped: true })
  await polls(100)
  expect(happened).not.toContain('left')
  expect(monitor.heldGameWindow()).toEqual({ processName: 'game.exe', title: 'Game' })
  // The first poll drops the held window and counts one miss, yet the title stays until the second
  // miss.
  world.windowAlive = false
  await polls(1)
  expect(monitor.heldGameWindow()?.title).toBe('Game') // for a clip of its last moments
  await polls(1)
  expect(happened).toContain('left')
  expect(monitor.heldGameWindow()).toBeUndefined()
})

// Without an answer the held pid is kept, so a running process or the overlay is enough to reset
// the misses.
test.each([
  ['is down and the game runs on', { sidecar: false, running: true }, true],
  ['is down and the overlay sees the game', { sidecar: false, running: false, overlay: true }, true],
  ['is down and nobody sees the game', { sidecar: false, running: false }, false],
  ['does not answer and nobody sees the game', { answers: false, running: false }, false],
])('while the sidecar %s', async (_, change, stays) => {
  const { world, happened } = watch(game)
  await polls(1)
  Object.assign(world, change)
  await polls(2)
  expect(!happened.includes('left')).toBe(stays)
})

test('another game in front is told, and the hint comes once in ten minutes', async () => {
  const { world, happened } = watch(game)
  await polls(3)
  world.front = otherGame
  await polls(1)
  world.front = desktop
  await polls(2)
  world.front = game
  // The game is entered again at 14 s and these polls reach 20 s, so a second hint, due at 19 s,
  // would show up here.
  await polls(4)
  expect(happened.filter((each) => !each.endsWith('view'))).toEqual([
    'entered',
    'hint',
    'now other.exe',
    'left',
    'entered',
  ])
})
