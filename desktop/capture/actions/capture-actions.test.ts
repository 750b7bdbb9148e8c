/*
 * Drives the capture actions with fakes for the recorder, banners, library and foreground window,
 * and checks what the player is told, what is recorded and which clips are taken in. `setUp`
 * connects the fakes to arrays that the tests read afterwards, and a test bends one step by
 * passing its own options or recorder result. Where the gap between presses matters,
 * `performance.now` is mocked.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ForegroundInfo } from '../../platform/sidecar-protocol.ts'
import type { BannerQuery } from '../overlay/banner-query.ts'
import type { CaptureResult } from '../recorder/capture-result.ts'
import type { RecorderService } from '../recorder/recorder-service.ts'
import { systemTextsIn } from '../../texts/system-texts.ts'
import { createCaptureActions, type CaptureActionsOptions } from './capture-actions.ts'
import type { ClipToTakeIn } from './clip-actions.ts'

const picture = { pngBase64: 'AAAA', width: 4, height: 3 }
const gameWindow = { processName: 'game.exe', title: 'Game', isGame: true } as ForegroundInfo
const key = { input: 'keyboard' } as const
const clip: CaptureResult = { ok: true, clip: { filePath: '/staging/kestova-clip-1.mp4', durationMs: 30_100 } }

beforeEach(() => {
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => undefined)
})
// This also undoes the `performance.now` mocks, so no test inherits the clock of the one before.
afterEach(() => void vi.restoreAllMocks())

/** A guard as the library has it. */
function createJobs(): CaptureActionsOptions['jobs'] {
  let isBusy = false
  return {
    run: (_stage, _about, task) => task('processing-1'),
    // A task that comes while another runs is turned away with undefined, not queued. The flag is
    // cleared when a task fails too, or each later one would be refused.
    async runExclusive(task) {
      if (isBusy) return undefined
      isBusy = true
      return task().finally(() => {
        isBusy = false
      })
    },
  }
}

/**
 * `more` is spread last, so a test's options replace the defaults. `result` is called for each
 * cut, which lets a test answer differently from one cut to the next.
 */
function setUp(more: Partial<CaptureActionsOptions> = {}, result: () => Promise<CaptureResult> = async () => clip) {
  const told: (string | undefined)[] = []
  const notices: string[] = []
  const records: object[] = []
  const failures: unknown[] = []
  const taken: ClipToTakeIn[] = []
  const opened: unknown[] = []
  // Only these members exist, and the cast hides that from the type checker: an action that calls
  // any other recorder method throws here.
  const recorder = {
    blockedReason: () => undefined,
    armedClipLengthSeconds: () => 30,
    armedWithIsolatedMic: () => true,
    isNativeStateUncertain: () => false,
    isBufferArmed: () => true,
    isStarting: () => false,
    captureClip: result,
  } as Partial<RecorderService> as RecorderService
  const actions = createCaptureActions({
    recorder: () => recorder,
    overlay: () => undefined,
    sidecar: { isAvailable: () => true, foreground: async () => gameWindow, capture: async () => picture },
    banners: {
      show: async ({ mode }: BannerQuery) => void told.push(mode),
      withoutBanners: (task) => task(),
      isMuted: () => false,
      isOpening: () => false,
      showHotkeyHint() {},
      showAutoClipOff() {},
      close: () => false,
    },
    snipOverlay: {
      open: async (...shown) => void opened.push(shown),
      isOpen: () => false,
      close() {},
      handlers: {} as never,
    },
    settings: { get: () => true } as never,
    jobs: createJobs(),
    // Calls `onKept` before it answers, so the actions learn that the clip is kept ahead of its
    // final path and length.
    startIntake: (_jobId, onKept) => async (given) => {
      taken.push(given)
      onKept?.()
      return { ok: true, finalPath: '/clips/kestova-clip-1.mp4', basename: 'kestova-clip-1.mp4', finalDurationSec: 30 }
    },
    saveScreenshot: async () => ({ id: 'screenshot-1' }),
    clipsFolder: '/clips',
    screenshotsFolder: () => '/screenshots',
    notify: (text) => notices.push(text),
    texts: () => systemTextsIn('en-US'),
    record: (action) => records.push(action),
    captureClipFailure: (reason, detail) => failures.push([reason, detail]),
    lockReason: () => undefined,
    isInGame: () => true,
    isSignedIn: () => true,
    // Goes into the same array as the banner modes, so a test can check the order of the two.
    bringMainWindowForward: () => told.push('main window'),
    ...more,
  })
  return { actions, told, notices, records, failures, taken, opened }
}

test('quick presses give one clip, and one notice', async () => {
  const { actions, taken, records, told, notices } = setUp()
  const press = (atMs: number, trigger: typeof key | { input: 'voice' } = key) => {
    vi.spyOn(performance, 'now').mockReturnValue(atMs)
    return actions.run('clip', trigger)
  }
  // Presses at 0, 600 and 1200 ms, by key and by voice, must add up to one clip. The third comes
  // after the first two runs have ended, so a guard against overlapping jobs would not be enough
  // to stop it.
  await Promise.all([press(0), press(600, { input: 'voice' })])
  await press(1_200)
  expect(taken).toMatchObject([
    { stagedPath: '/staging/kestova-clip-1.mp4', targetSec: 30, origin: 'manual', isolatedMicArmed: true },
  ])
  expect(records).toEqual([
    { action: 'clip', source: 'clip_hotkey', outcome: 'saved', durationSec: 30, input: 'keyboard' },
  ])
  expect(told).toEqual(['clip-taken'])
  expect(notices).toEqual(['Clip saved to your library.'])
})

test('a press while the last clip is still being saved is told so, and the next one gives a clip at once', async () => {
  let finish: (() => void) | undefined
  // The recorder's answer hangs until `finish` is called, which keeps the cut open. Each capture
  // puts its own function in `finish`.
  const { actions, notices, taken } = setUp({}, () => new Promise((done) => (finish = () => done(clip))))
  const press = (atMs: number) => {
    vi.spyOn(performance, 'now').mockReturnValue(atMs)
    void actions.run('clip', key)
  }
  press(0)
  // After 1500 ms a press is no longer taken for a repeat, so it gets a notice instead of being
  // ignored.
  press(1_500)
  await vi.waitFor(() => expect(notices).toEqual(['Your last clip is still being saved. Try again in a moment.']))
  finish?.()
  await vi.waitFor(() => expect(taken).toHaveLength(1))
  // This is 800 ms after the refused press, less than the 1200 ms that were still ignored after a
  // clip in the test above. A refused press must therefore not start that wait anew.
  press(2_300)
  // Called in the same turn as the press, so the capture must already have been requested by then.
  // Otherwise this would call the old `finish`, and the second clip would never come.
  finish?.()
  await vi.waitFor(() => expect(taken).toHaveLength(2))
})

test('a clip that the player saves keeps no automatic one from being cut', async () => {
  const { actions, taken } = setUp()
  const cut = { moments: [], reason: 'ACE', event: 'Ace', pastDurationSec: 14, endedAgoSec: 1.5 }
  // All three start in the same turn. The player's second press is dropped as a repeat, but the
  // automatic clip must get through beside the first.
  await Promise.all([
    actions.run('clip', key),
    actions.takeAutomaticClip(cut, async () => {}),
    actions.run('clip', key),
  ])
  // Sorted because it does not matter which of the two is taken in first.
  expect(taken.map(({ origin }) => origin).toSorted()).toEqual(['auto', 'manual'])
})

test('while the library takes one clip in, that is told as saved, and the next can be cut', async () => {
  const { actions, notices } = setUp({
    // Reports the clip as kept and then never settles. The notice must thus follow `onKept`, and
    // the next cut must not wait for the intake to end.
    startIntake: (_jobId, onKept) => () => {
      onKept?.()
      return new Promise(() => {})
    },
  })
  for (const count of [1, 2]) {
    // Presses at 1500 and 3000 ms, far enough apart that the second is not taken for a repeat.
    vi.spyOn(performance, 'now').mockReturnValue(count * 1_500)
    void actions.run('clip', key)
    await vi.waitFor(() => expect(notices).toHaveLength(count))
  }
  expect(new Set(notices)).toEqual(new Set(['Clip saved to your library.']))
})

test('a clip that fails is told, counted and kept for diagnosis once, however quickly the key is pressed again', async () => {
  const timeout = { ok: false, reason: 'capture-timeout', detail: 'no file after 15000ms' } as const
  const { actions, records, told, notices, failures } = setUp({}, async () => timeout)
  await actions.run('clip', key)
  // Follows the failure directly. The repeat must be ignored here as well, or each list below
  // would hold two entries.
  await actions.run('clip', key)
  expect(failures).toEqual([['capture-timeout', 'no file after 15000ms']])
  expect(records).toMatchObject([{ outcome: 'failed', failureReason: 'capture-timeout' }])
  expect(told).toEqual(['clip-error'])
  expect(notices).toEqual(['The clip took too long to save and was dropped. Try a shorter clip length.'])
})

// This test file serves as a staged clip that does exist, and `/gone.mp4` as one that does not.
test.each([
  ['still counts as saved while its file is there', import.meta.filename, 'saved', 'next time you open Kestova'],
  ['is told as lost when its file is gone', '/gone.mp4', 'failed', "Couldn't save your clip."],
])('a clip that the library cannot take in %s', async (_, filePath, outcome, notice) => {
  // The intake rejects in both cases, so the outcome depends only on whether the staged file is
  // still there.
  const { actions, records, notices } = setUp(
    { startIntake: () => () => Promise.reject(new Error('disk')), clipsFolder: import.meta.dirname },
    async () => ({ ok: true, clip: { filePath } }),
  )
  await actions.run('clip', key)
  expect(records).toMatchObject([{ outcome }])
  expect(notices).toEqual([expect.stringContaining(notice)])
})

test('a clip whose folder is moved away before the library has it is cut once more', async () => {
  // One path for each cut: the first is missing, so the intake answers `ok: false`, and the second
  // exists. Since the second cut succeeds, the first must leave neither a notice nor a failure.
  const files = ['/gone.mp4', import.meta.filename]
  const { actions, notices, failures } = setUp(
    {
      startIntake: (_jobId, onKept) => async (given) => {
        const ok = given.stagedPath === import.meta.filename
        if (ok) onKept?.()
        return { ok, finalPath: given.stagedPath, basename: 'clip.mp4', finalDurationSec: 30 }
      },
    },
    async () => ({ ok: true, clip: { filePath: files.shift() ?? '' } }),
  )
  await actions.run('clip', key)
  expect([notices, failures]).toEqual([['Clip saved to your library.'], []])
})

test.each(['update', 'offline'] as const)('while capture is locked by "%s" nothing is recorded', async (lock) => {
  // Outside a game, the main window is brought forward after the banner.
  const { actions, records, told, taken } = setUp({ lockReason: () => lock, isInGame: () => false })
  await actions.run('clip', key)
  expect(records).toMatchObject([{ failureReason: lock === 'update' ? 'update-required' : 'offline' }])
  expect([told, taken]).toEqual([['capture-locked', 'main window'], []])
})

test('an automatic clip is cut to its length, announced and booked', async () => {
  const { actions, taken, records, told } = setUp()
  const booked: unknown[] = []
  const cut = {
    moments: [{ mode: 'ranked' }],
    reason: 'TRIPLE KILL',
    event: 'Multi-kill x3',
    pastDurationSec: 14,
    endedAgoSec: 1.5,
  }
  const wasCut = await actions.takeAutomaticClip(
    { ...cut, kills: { shown: 3, spanSec: 6 } },
    async ({ path }) => void booked.push(path),
  )
  expect([wasCut, booked, told]).toEqual([true, ['/clips/kestova-clip-1.mp4'], ['auto-clip']])
  // The target is the 14 s of `pastDurationSec`, not the 30 s that the recorder is armed with.
  expect(taken).toMatchObject([{ origin: 'auto', event: 'Multi-kill x3', targetSec: 14 }])
  // In the record `reason` appears as `trigger`, `mode` comes from the moment, and `kills.shown`
  // is called `killsShown`.
  expect(records).toMatchObject([{ action: 'auto_clip', trigger: 'TRIPLE KILL', mode: 'ranked', killsShown: 3 }])
})

// Each case gives the changed options, the screenshot ids that the overlay is opened with, and the
// first six characters of each notice. `[undefined]` means that it opens with a picture that was
// not kept; `[]` means that it does not open.
test.each<[string, Partial<CaptureActionsOptions>, unknown[], string[]]>([
  ['kept, and shown to crop and post', {}, ['screenshot-1'], []],
  ['shown to post when it could not be kept', { saveScreenshot: async () => undefined }, [undefined], ['Couldn']],
  [
    'gone when it could neither be kept nor posted',
    { saveScreenshot: async () => undefined, isSignedIn: () => false },
    [],
    ['Couldn'],
  ],
  [
    'shown to post when the disk is full',
    { saveScreenshot: async () => undefined, screenshotsFolder: () => '/proc' }, // never has any room
    [undefined],
    ['Your d'],
  ],
])('a screenshot is %s', async (_, more, overlays, said) => {
  const { actions, opened, notices } = setUp(more)
  await actions.run('capture', key)
  // The second argument of `open` is the id of the stored screenshot.
  expect(opened.map((each) => (each as unknown[])[1])).toEqual(overlays)
  expect(notices.map((text) => text.slice(0, 6))).toEqual(said)
})

test('outside a game no screenshot is taken', async () => {
  const sidecar = {
    isAvailable: () => true,
    foreground: async () => ({ ...gameWindow, isGame: false }),
    // Rejects, so an action that went on to take the picture would not end with the reason
    // `not-in-game`.
    capture: () => Promise.reject(new Error('not to be called')),
  }
  const { actions, records, notices } = setUp({ sidecar })
  await actions.run('quickSnip', key)
  expect(records).toMatchObject([{ action: 'snip', failureReason: 'not-in-game' }])
  expect(notices).toEqual(["Capture is only available while you're in a game."])
})
