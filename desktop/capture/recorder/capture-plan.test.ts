/*
 * Checks the pure choices behind a recording's picture: the plan, the window to record and the
 * monitor to fall back on. Plans are tested by changing one usual input at a time, windows and
 * monitors by direct calls. No recorder is needed, since these functions only compute from their
 * arguments.
 */
import { expect, test } from 'vitest'
import { chooseCapturePlan, chooseMonitor, windowTargetOf, type PlanInput } from './capture-plan.ts'

const window = { processName: 'Game.exe ', title: 'Game' }
const game = { pid: 7, executable: 'game.exe', injectionBlocked: false, oopo: false }
const usual: PlanInput = { window, game, mode: 'auto', hookDeadKey: undefined, foregroundRefusedKey: undefined }

test.each<[string, Partial<PlanInput>, string]>([
  ['the game in front', {}, 'foreground'],
  ['a game behind another window', { window: { ...window, processName: 'chat.exe' } }, 'process'],
  ['a game that nobody knows', { game: undefined }, 'foreground'],
  ['a monitor by choice', { mode: 'screen', window: undefined }, 'foreground'],
  ['a game drawn over from outside', { game: { ...game, oopo: true } }, 'game-window'],
  ['a game that gave no picture', { hookDeadKey: 'pid:7' }, 'game-window'],
  ['a foreground that did not start', { foregroundRefusedKey: 'pid:7' }, 'process'],
])('plan for %s', (_, changes, plan) => {
  // The refused foreground has the game's own window in front and still gives 'process', because
  // that key is compared before the program names.
  expect(chooseCapturePlan({ ...usual, ...changes })).toBe(plan)
})

test('a window is recorded itself, also in full screen; one of unknown mode by the monitor that shows it', () => {
  const monitors = [0, 1920].map((left, index) => ({
    id: `${index + 1}`,
    altId: `DISPLAY${index + 1}`,
    primary: index === 0,
    rect: { left, top: 0, width: 1920, height: 1080 },
  }))
  // The executable comes back with its trailing space: only the title is trimmed.
  expect(windowTargetOf({ ...window, fullscreen: true }, 'auto')?.executable).toBe('Game.exe ')
  expect(windowTargetOf(window, 'auto')).toBeUndefined()
  expect(chooseMonitor(monitors, { ...window, monitorDevice: '\\\\.\\DISPLAY2' })?.id).toBe('2')
  // Without a device name, the monitor's left and top corner decide.
  expect(chooseMonitor(monitors, { ...window, monitorLeft: 1920, monitorTop: 0 })?.id).toBe('2')
  expect(chooseMonitor(monitors, undefined)?.id).toBe('1')
})
