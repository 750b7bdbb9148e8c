/*
 * Drives the capture sidecar against real child processes: a script that answers by rule, or Node
 * with an empty program that ends at once. Console output goes into a shared log, and the restart
 * test waits for its lines to learn that a process has ended. The last cases check the choice of
 * capture target and need no process.
 */
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { SidecarProgram } from '../../platform/sidecar-process.ts'
import { createCaptureSidecar, type CaptureSidecar } from './capture-sidecar.ts'
import { captureTargetFor } from './window-info.ts'

const answering = program(join(import.meta.dirname, 'test', 'sidecar.mjs'))
let sidecar: CaptureSidecar
let log: string[]

function program(...args: string[]): SidecarProgram {
  return { path: '/programs/sidecar', found: true, command: process.execPath, args }
}

beforeEach(() => {
  log = []
  const note = (line: unknown) => void log.push(String(line))
  vi.spyOn(console, 'log').mockImplementation(note)
  vi.spyOn(console, 'warn').mockImplementation(note)
})
afterEach(async () => {
  vi.useRealTimers()
  await sidecar.stopAndWait()
  vi.restoreAllMocks()
})

/** Real time passes, the fake clock stands still. */
async function logged(text: string, times = 1) {
  // setImmediate is not among the faked functions, so the event loop keeps turning and the child's
  // exit gets reported.
  while (log.filter((line) => line.includes(text)).length < times) await new Promise(setImmediate)
}

test('answers find their question, and what is missing takes its empty value', async () => {
  sidecar = createCaptureSidecar({ locate: () => answering })
  await expect(sidecar.foreground()).rejects.toThrow('capture sidecar is not running')
  await sidecar.restoreFocus()
  sidecar.start()
  // The two calls before the start used up no id, so these go out as c1, c2 and c3. Ahead of each
  // answer the script also writes a line that is not JSON and an answer for c999, and neither may
  // settle a question.
  const [foreground] = await Promise.all([
    sidecar.foreground(),
    expect(sidecar.windowAlive({ hwnd: 5 })).rejects.toThrow('did not return window liveness'),
    expect(sidecar.gameWindow({ executable: 'a.exe' })).rejects.toThrow('no such window'),
  ])
  // The script returns the fields it got besides id and cmd as the title, here none, hence '{}'.
  // Its width of 'a' becomes 0, and its zero hwnd and empty processPath count as absent.
  expect(foreground).toEqual({
    processName: 'game.exe',
    title: '{}',
    isGame: false,
    clientWidth: 0,
    clientHeight: 0,
    monitorDevice: '',
    monitorLeft: 0,
    monitorTop: 0,
    windowMonitorDevice: '',
    windowMonitorLeft: 0,
    windowMonitorTop: 0,
  })
  const picture = sidecar.capture('game', { pid: 7 })
  await Promise.all([
    expect(picture).rejects.toThrow('capture sidecar exited'),
    sidecar.restoreFocus(), // this one ends the program
  ])
  expect(sidecar.isAvailable()).toBe(false)
})

test('a question without an answer ends after ten seconds', async () => {
  sidecar = createCaptureSidecar({ locate: () => answering })
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] })
  sidecar.start()
  const picture = sidecar.capture()
  vi.advanceTimersByTime(10_000)
  await expect(picture).rejects.toThrow('capture sidecar timed out')
})

test('a sidecar that dies comes back after 1, 5, 15, 30 and 60 s, then stays away until it is started', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] })
  // With performance faked as well, a run lasts 0 ms by the clock, however long Node takes to end.
  sidecar = createCaptureSidecar({ locate: () => program('-e', '') })
  sidecar.start()
  for (const [index, delay] of [1_000, 5_000, 15_000, 30_000, 60_000].entries()) {
    await logged(`restarting the sidecar in ${delay} ms (attempt ${index + 1} of 5)`)
    vi.advanceTimersByTime(delay - 1)
    expect(sidecar.isAvailable()).toBe(false)
    vi.advanceTimersByTime(1)
    expect(sidecar.isAvailable()).toBe(true)
  }
  // Six is the first start plus the five restarts.
  await logged('[capture] the sidecar exited 6 times in a row; not restarting it again this run')
  vi.advanceTimersByTime(600_000)
  expect(sidecar.isAvailable()).toBe(false)
  sidecar.start()
  expect(sidecar.isAvailable()).toBe(true)
})

test.each([
  [{ executable: 'Game.EXE', pid: 7 }, { kind: 'foreground' }],
  [{ pid: 0, executable: '' }, { kind: 'foreground' }],
  [{ pid: 7 }, { kind: 'game', pid: 7 }],
  [
    { pid: 0, executable: 'other.exe' },
    { kind: 'game', executable: 'other.exe' },
  ],
])('a picture of %o is taken from %o', (game, target) => {
  expect(captureTargetFor({ processName: 'game.exe' }, game)).toEqual(target)
})
