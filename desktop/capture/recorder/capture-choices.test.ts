/*
 * Checks the decisions made around a recording: which plan and monitor are chosen, when skipped
 * frames amount to an overload, how that is answered, and how an error is put into words. The plan
 * cases each change one usual input. The load cases go through watch, which feeds made-up
 * statistics to a fresh pressure record under a fake clock. Its last answer is then handed to the
 * functions that describe and answer an overload.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { chooseCapturePlan, chooseMonitor, windowTargetOf, type PlanInput } from './capture-plan.ts'
import { answerOverload, createLoadPressure, describeOverload } from './load-pressure.ts'
import { errorText } from './error-text.ts'

/**
 * The capital letter and the trailing space are deliberate input: the plain case gives
 * 'foreground' only if program names match despite them.
 */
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
  // The spread lets a case set a field to undefined, as the unknown game does, and not merely
  // leave it out.
  expect(chooseCapturePlan({ ...usual, ...changes })).toBe(plan)
})

test('a full-screen game, or one of unknown mode, is recorded by the monitor that shows it', () => {
  // The monitors stand side by side, so the second begins at left 1920, just where the first ends.
  const monitor = (id: string, left: number, primary = false) => ({
    id,
    altId: `DISPLAY${id}`,
    primary,
    rect: { left, top: 0, width: 1920, height: 1080 },
  })
  const monitors = [monitor('1', 0, true), monitor('2', 1920)]
  expect(windowTargetOf({ ...window, fullscreen: true }, 'auto')).toBeUndefined()
  expect(windowTargetOf(window, 'auto')).toBeUndefined()
  // The device prefix is stripped first, which leaves DISPLAY2 to match the altId of the second
  // monitor.
  expect(chooseMonitor(monitors, { ...window, monitorDevice: '\\\\.\\DISPLAY2' })?.id).toBe('2')
  expect(chooseMonitor(monitors, { ...window, monitorLeft: 1920, monitorTop: 0 })?.id).toBe('2')
  expect(chooseMonitor(monitors, undefined)?.id).toBe('1')
})

// The clock moves only when watch advances it, so these seconds cost no real waiting. Real timers
// return after each test.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** Sends one record a second; each says how many of its 100 pictures were skipped. */
function watch(seconds: readonly { cpu: number; render?: number; encoder?: number }[]) {
  // Each call has its own pressure record, so two runs within one test can't add up.
  const pressure = createLoadPressure()
  const sums = { render: 0, encoder: 0, total: 0 }
  pressure.record({ renderSkippedFrames: 0, renderTotalFrames: 0, outputSkippedFrames: 0, outputTotalFrames: 0 })
  vi.advanceTimersByTime(11_000)
  return seconds.map(({ cpu, render = 0, encoder = 0 }) => {
    // The counters are running totals, as the first record of zeros shows. Render skips of 15, 0
    // and 12 are sent as 15, 15 and 27, out of 100, 200 and 300.
    sums.render += render
    sums.encoder += encoder
    sums.total += 100
    vi.advanceTimersByTime(1_000)
    return pressure.record({
      cpuUsage: cpu,
      renderSkippedFrames: sums.render,
      renderTotalFrames: sums.total,
      outputSkippedFrames: sums.encoder,
      outputTotalFrames: sums.total,
    })
  })
}

// Neither thread is bad for three seconds in a row: render skips in the first and third, the
// encoder in the second. Together they still trip, and both are named.
test('two bad seconds are forgiven, three are an overload, also when the threads take turns', () => {
  const [, second, third] = watch([
    { cpu: 20, render: 15 },
    { cpu: 30, encoder: 20 },
    { cpu: 20, render: 12 },
  ])
  expect([second, third?.tripped, third?.takingTurns]).toEqual([undefined, ['render', 'encoder'], true])
})

test('a starved graphics card is relieved by an idle processor, everything else by less work', () => {
  const starved = watch(Array.from({ length: 3 }, () => ({ cpu: 30, encoder: 25 }))).at(-1)
  const busy = watch(Array.from({ length: 3 }, () => ({ cpu: 95, encoder: 25 }))).at(-1)
  if (!starved || !busy) throw new Error('both are overloads')
  expect(describeOverload(starved)).toContain('sustained encoder pressure — lowest over 3 samples: cpu 30%')
  expect(answerOverload(starved, { tier: 0, leavableEncoder: 'obs_nvenc_h264_tex' })).toBe('software-encoder')
  expect(answerOverload(starved, { tier: 0, leavableEncoder: undefined })).toBe('lighter')
  // With the processor at 95%, even an encoder that could be left doesn't lead to software
  // encoding. At tier 2 the answer is to stop recording.
  expect(answerOverload(busy, { tier: 1, leavableEncoder: 'obs_nvenc_h264_tex' })).toBe('lighter')
  expect(answerOverload(busy, { tier: 2, leavableEncoder: undefined })).toBe('disable')
})

test.each([
  [Object.assign(new Error('refused'), { codeStr: 'Busy', internalError: 'gpu' }), 'refused: gpu (Busy)'],
  [Object.assign(new Error('Busy now'), { codeStr: 'Busy', internalError: new Error('Busy now') }), 'Busy now'],
  ['text', 'text'],
  [undefined, 'unknown error'],
])('the text of an error, case %#', (error, text) => {
  // The second case has the same words in message, inner error and code, and they must appear only
  // once.
  expect(errorText(error)).toBe(text)
})
