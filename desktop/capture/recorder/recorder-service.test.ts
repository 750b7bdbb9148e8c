/*
 * Drives the recorder service against a scripted recorder package and checks when its replay
 * buffer starts, changes, stops and gives a clip. Every test runs on a fake clock, so delays of
 * seconds or minutes are stepped through exactly. A test arms the service, lets time pass, then
 * compares the calls that the scripted package has noted with what the service says of itself. The
 * settings object and the package's script stay changeable during a test, which is how preferences
 * change and failures begin or end in the middle of a recording.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { CaptureSettings, RecorderPackage } from '../../platform/game-platform.ts'
import {
  createScriptedPackageSet,
  createScriptedRecorder,
  defaultInformation,
  type ScriptedRecorderOptions,
} from '../../platform/scripted.ts'
import type { GameWindowInfo } from '../../platform/sidecar-protocol.ts'
import type { GameProcess } from '../following/game-process.ts'
import type { FindGameWindow } from './add-picture.ts'
import { startRecorderService, type RecorderService } from './recorder-service.ts'

/**
 * The template that each test gets a copy of. The numbers come back in the expectations: clips of
 * 30 seconds need a buffer of 40, as the buffer holds 10 seconds more than a clip. The casts let a
 * test assign another value later.
 */
const preferences = {
  clippingEnabled: true,
  recordMicrophoneAudio: true,
  microphoneDeviceId: undefined as string | undefined,
  clipLengthSeconds: 30,
  captureHeight: 720,
  videoBitrateKbps: 8000,
  videoEncoder: 'auto',
  captureSourceMode: 'auto' as 'auto' | 'screen',
}

/**
 * Both sides are odd on purpose: the first test expects 1919 x 1081 to become a base size of 1918
 * x 1080, the next lower even numbers.
 */
const window = { processName: 'game.exe', title: 'Game', fullscreen: false, clientWidth: 1919, clientHeight: 1081 }
const game: GameProcess = { pid: 7, executable: 'game.exe', injectionBlocked: false, oopo: false }
const otherGame: GameProcess = { ...game, pid: 8, executable: 'other.exe' }
const windows = [game, otherGame].map(({ pid = 0, executable = '' }) => ({ pid, executable, title: 'Game' }))
/**
 * A script entry that makes a call of the package fail. What is in `more` ends up on the error
 * itself, such as the `code` that the service logs after a failed start.
 */
const error = (message: string, more = {}) => ({ refuse: Object.assign(new Error(message), more) })

let folder: string
/**
 * The settings read this object anew at each `get`, so a test changes a preference by assigning to
 * it, and then tells the service where it must take notice.
 */
let chosen: typeof preferences
let services: RecorderService[]

// The clock is faked before a test can start a service, so that no timer of the service runs on
// real time. The console is silenced because the service logs its arming and its failures there.
beforeEach(() => {
  vi.useFakeTimers()
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => undefined)
  folder = mkdtempSync(join(tmpdir(), 'kestova-recorder-'))
  chosen = { ...preferences }
  services = []
})
// The order matters. `stop` merely begins the shutdown, and a scripted stop may need time, so the
// fake clock has to run on before the real one returns. Running just the pending timers keeps a
// retry that sets its successor from going on endlessly. The folder goes last, when the services
// have been told to stop.
afterEach(async () => {
  for (const service of services) service.stop()
  await vi.runOnlyPendingTimersAsync()
  vi.useRealTimers()
  vi.restoreAllMocks()
  rmSync(folder, { recursive: true })
})

/**
 * Starts a service whose package is there already, so it attaches at once. Neither clip folder
 * exists yet; the service makes the one it uses. The scripted recorder's own members are handed on
 * beside the service, so a test can change the script or send events.
 */
function start(options: ScriptedRecorderOptions = {}, findGameWindow: FindGameWindow = async () => undefined) {
  const scripted = createScriptedRecorder({ windows, ...options })
  const packages = createScriptedPackageSet({ recorder: scripted.package })
  const settings = { get: (name: keyof typeof chosen) => chosen[name] } as never
  const service = startRecorderService({
    packages: packages.package,
    settings,
    stagingFolder: join(folder, '.staging'),
    spareFolder: join(folder, 'spare'),
    findGameWindow,
  })
  if (!service) throw new Error('the recorder service is missing')
  services.push(service)
  // Counts attempts, refused ones included; the retry tests rely on that. In each noted call,
  // index 0 is the replay options and index 1 the capture settings.
  const starts = () => scripted.callsOf('startReplays').length
  const settingsOfLastStart = () => scripted.callsOf('startReplays').at(-1)?.[1] as CaptureSettings
  return { ...scripted, service, starts, settingsOfLastStart }
}
/**
 * Also lets promise chains go on between timers, so `pass(0)` is enough for work that waits for no
 * delay. Without it an expectation would run before the service has acted on a request.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)

test('the buffer follows the game: armed once, again for another game, gone on leaving', async () => {
  const { service, starts, settingsOfLastStart, callsOf } = start()
  const heard: boolean[] = []
  service.onArmedChange((armed) => heard.push(armed))
  service.arm(window, game)
  service.arm(window, game)
  await pass(0)
  expect([starts(), service.isBufferArmed(), service.armedWindowExecutable()]).toEqual([1, true, 'game.exe'])
  expect(settingsOfLastStart().videoSettings).toMatchObject({ baseWidth: 1918, baseHeight: 1080, outputHeight: 720 })
  expect(callsOf('startReplays')[0]?.[0]).toMatchObject({ bufferSecond: 40, audioTrack: 5 })

  // Counted from here, as arming the first game may have called it already. The change of game and
  // the leaving add one each.
  const forgotten = callsOf('forgetFailures').length
  service.arm({ ...window, processName: 'other.exe' }, otherGame)
  await pass(0)
  expect([starts(), service.armedWindowExecutable()]).toEqual([2, 'other.exe'])
  expect(callsOf('forgetFailures')).toHaveLength(forgotten + 1)
  service.disarm()
  await pass(0)
  // The change of game goes through a full stop, so listeners hear false before the second true.
  expect(heard).toEqual([true, false, true, false])
  expect(callsOf('forgetFailures')).toHaveLength(forgotten + 2)
})

test('a game that has restarted is another game, also when nobody saw that the first one had been left', async () => {
  const { service, starts } = start()
  service.arm(window, game)
  await pass(0)
  service.noteGameIdentified(window, game)
  await pass(0)
  expect(starts()).toBe(1)
  // The executable is the same and the process id alone differs, which is enough for a new buffer.
  service.noteGameIdentified(window, { ...game, pid: 9 })
  await pass(0)
  expect(starts()).toBe(2)
})

// The second row is empty, so `ids` is an empty list and the machine has no output device at all.
test.each([['speakers'], []])('with the outputs %j, clips have what the player hears, or no sound', async (...ids) => {
  const outputDevices = ids.map((id) => ({ id, name: id, isDefault: true }))
  const information = { ...defaultInformation, audio: { inputDevices: [], outputDevices } }
  const { service } = start({ information })
  service.arm(window, game)
  await pass(0)
  expect(service.armedWithOutput()).toBe(ids.length > 0)
})

test('while the buffer changes over to another game, no cut is tried that the recorder would refuse', async () => {
  const { service, callsOf } = start({ script: { stopReplays: { delayMs: 500 } } })
  service.arm(window, game)
  await pass(0)
  expect([service.blockedReason(), service.isStarting()]).toEqual([undefined, false])
  // The stop takes 500 ms. After 100 of them the old buffer is still on record but marked
  // uncertain, which is why `blockedReason` reports it as disarmed and `captureClip` returns
  // before it asks the package. After the other 400 the new buffer is up.
  service.arm({ ...window, processName: 'other.exe' }, otherGame)
  await pass(100)
  expect([service.blockedReason(), service.isStarting()]).toEqual(['buffer-disarmed', true])
  await service.captureClip()
  expect(callsOf('captureReplay')).toEqual([])
  await pass(400)
  expect([service.blockedReason(), service.isStarting()]).toEqual([undefined, false])
})

test('the recording follows its window into full screen without a new start', async () => {
  const { service, starts } = start()
  service.arm(window, game)
  await pass(0)
  service.rearmCaptureSource({ ...window, fullscreen: true }, game)
  await pass(0)
  expect([starts(), service.armedCaptureMode()]).toEqual([1, { executable: 'game.exe', fullscreen: true }])
  service.rearmCaptureSource({ ...window, processName: 'other.exe' }, otherGame)
  await pass(0)
  expect([starts(), service.armedWindowExecutable()]).toEqual([2, 'other.exe'])
})

/**
 * The one window that the recorder lists in the next test, so the game's own window can't be
 * picked from the list and the answer of `findGameWindow` decides.
 */
const browser = { pid: 9, executable: 'browser.exe', title: 'Mail' }

test.each([
  ['ends while its buffer starts leaves the desktop, which nobody records', false, window, 0],
  [
    'ends in the background leaves what is in front, which nobody records',
    false,
    { ...window, processName: 'browser.exe', isGame: false },
    0,
  ],
  ['cannot be recorded by itself is recorded with its monitor', true, window, 1],
])('a game that %s', async (_, found, shown, started) => {
  const gameWindow = { ...window, found, fullscreen: true } as GameWindowInfo
  const { service, starts } = start({ windows: [browser] }, async () => gameWindow)
  service.arm(shown, game)
  // Long enough for later tries as well, so that 0 means waiting did not lead to a recording of
  // the desktop either.
  await pass(5_000)
  expect(starts()).toBe(started)
})

test('a failed arming is tried again after 1, 2, 4, 8 and 16 seconds, and at last given up', async () => {
  const { service, starts } = start({ script: { startReplays: error('busy', { code: -997 }) } })
  service.arm(window, game)
  await pass(0)
  const waited = []
  // Each wait is checked from both sides: one millisecond before it is over nothing has been
  // tried, and with the last millisecond comes exactly one try. That gives the pairs of 0 and 1
  // below.
  for (const seconds of [1, 2, 4, 8, 16, 16, 16, 16]) {
    const before = starts()
    await pass(seconds * 1000 - 1)
    waited.push(starts() - before)
    await pass(1)
    waited.push(starts() - before)
  }
  expect(waited).toEqual([0, 1, 0, 1, 0, 1, 0, 1, 0, 1, 0, 1, 0, 1, 0, 1])
  // A minute is longer than the longest wait of 16 seconds, so a further retry would show. The
  // count stays at 9: the first try and 8 retries. Arming anew then brings a tenth.
  await pass(60_000)
  expect(starts()).toBe(9)
  service.arm(window, game)
  await pass(0)
  expect(starts()).toBe(10)
})

test('a failed stop is tried again the same way, for as long as it takes', async () => {
  const { service, script, callsOf } = start()
  service.arm(window, game)
  await pass(0)
  script.stopReplays = error('no')
  service.disarm()
  await pass(0)
  expect([callsOf('stopReplays').length, service.blockedReason()]).toEqual([1, 'buffer-disarmed'])
  // One stop at once and one after each of these waits make 4.
  await pass(1_000 + 2_000 + 4_000)
  expect(callsOf('stopReplays')).toHaveLength(4)
  // At one try every 16 seconds this goes far beyond the 8 retries after which an arming is given
  // up. The next try must still come within 16 seconds once stopping works again.
  await pass(400_000)
  script.stopReplays = 'work'
  await pass(16_000)
  expect(service.isBufferArmed()).toBe(false)
})

test.each([
  ['the recorder never answers', { captureReplay: 'never' }, 15_000, 'capture-timeout', 'no file after 15000ms'],
  ['the cut is refused', { captureReplay: error('disk full') }, 0, 'capture-rejected', 'disk full'],
] as const)('no clip when %s', async (_, script, afterMs, reason, detail) => {
  const recorder = start()
  recorder.service.arm(window, game)
  await pass(0)
  Object.assign(recorder.script, script)
  const answers: unknown[] = []
  // Not awaited, because the answer may need the fake clock, which moves only through `pass`
  // below. Awaiting here would hang in the case without an answer.
  void recorder.service.captureClip().then((answer) => answers.push(answer))
  if (afterMs > 0) await pass(afterMs - 1)
  expect(answers).toEqual([])
  await pass(1)
  expect(answers).toEqual([{ ok: false, reason, detail }])
})

test('a cut gives the file with its length and start; without a buffer or with clipping off it says why not', async () => {
  const { service } = start()
  expect(await service.captureClip()).toMatchObject({ reason: 'buffer-disarmed' })
  service.arm(window, game)
  await pass(0)
  // The clock stands still during the cut, so the start can be compared exactly: 30 seconds before
  // now.
  expect(await service.captureClip()).toMatchObject({
    ok: true,
    clip: { durationMs: 30_000, startTimeEpochMs: Date.now() - 30_000 },
  })
  // The buffer still runs, but `blockedReason` looks at this setting before anything else.
  chosen.clippingEnabled = false
  expect(await service.captureClip()).toMatchObject({ reason: 'clipping-disabled' })
})

test('clips wait in the spare folder while the drive of the usual one is away', async () => {
  const { service, callsOf } = start()
  // A file stands where the folder should be, so making the folder throws and the service falls
  // back to the spare one.
  writeFileSync(join(folder, '.staging'), 'no folder can be made here')
  service.arm(window, game)
  await pass(0)
  expect(callsOf('startReplays')[0]?.[0]).toMatchObject({ rootFolder: join(folder, 'spare') })
})

test('each cut has a file name of its own, which follows a clock that was set back', async () => {
  const { service, callsOf } = start()
  service.arm(window, game)
  await pass(0)
  const now = Date.UTC(2040, 0)
  // Two cuts in the same millisecond, and one with the clock 500 ms back, count on from the last
  // name: now, now + 1, now + 2. A clock set back by an hour is followed instead.
  for (const backMs of [0, 0, 500, 3_600_000]) {
    vi.setSystemTime(now - backMs)
    await service.captureClip()
  }
  const names = callsOf('captureReplay').map(([request]) => (request as { fileName: string }).fileName)
  expect(names).toEqual([now, now + 1, now + 2, now - 3_600_000].map((time) => `kestova-clip-${time}`))
})

test.each([
  ['the buffer is not active', 1],
  ['some other trouble', 2],
])('cuts refused with "%s" rebuild the buffer after %i', async (message, refusals) => {
  const { service, starts, script } = start()
  service.arm(window, game)
  await pass(0)
  script.captureReplay = error(message)
  // The count is checked before each refusal, so a rebuild that comes too early fails as well as
  // one that doesn't come.
  for (let refused = 1; refused <= refusals; refused += 1) {
    expect(starts()).toBe(1)
    await service.captureClip()
    await pass(0)
  }
  expect(starts()).toBe(2)
})

test('a buffer that breaks down by itself comes back before the next clip', async () => {
  const { service, starts, crash } = start()
  service.arm(window, game)
  await pass(0)
  crash()
  await pass(5_000)
  expect([starts(), service.blockedReason()]).toEqual([2, undefined])
})

test('a hooked game that gives no picture for 150 seconds is recorded by its window', async () => {
  const { service, starts, script, callsOf, settingsOfLastStart } = start({
    script: { getReplayState: { refuse: new Error('?') } },
  })
  service.arm({ ...window, processName: 'launcher.exe' }, game)
  await pass(0)
  expect(settingsOfLastStart().videoSettings).toMatchObject({ outputHeight: 720, maxHeight: 720 })
  // One millisecond short of the 150 seconds: still the first buffer, and no window executable is
  // reported for it.
  await pass(149_999)
  expect([starts(), service.armedWindowExecutable()]).toEqual([1, undefined])
  await pass(1)
  expect(starts()).toBe(2)
  script.getReplayState = 'work'
  service.rearmCaptureSource(window, game)
  await pass(0)
  expect(service.armedWindowExecutable()).toBe('game.exe')
  expect(callsOf('stopReplays')).toHaveLength(2)
})

test('an overload makes the recording lighter twice without a new start, then ends it for a minute', async () => {
  const { service, starts, emit, callsOf } = start()
  const told: number[] = []
  // The height is read inside the listener, which shows that the buffer's record has its new
  // values before anyone is told.
  service.onAdjusted(() => told.push(service.armedHeight()))
  service.arm(window, game)
  await pass(0)
  // Each round is 30 quiet seconds and then three readings of 97, a second apart. The first round
  // keeps 720 lines, the second goes down to 480, and the third ends the recording.
  for (let round = 0; round < 3; round += 1) {
    expect(service.isBufferArmed()).toBe(true)
    await pass(30_000)
    for (let second = 0; second < 3; second += 1) {
      emit('stats', { cpuUsage: 97 })
      await pass(1_000)
    }
  }
  const heights = callsOf('adjustReplays').map(([, to]) => (to as CaptureSettings).videoSettings.outputHeight)
  expect([heights, told, starts(), service.blockedReason()]).toEqual([[720, 480], [720, 480], 1, 'machine-too-busy'])
  await pass(60_000)
  expect([starts(), service.blockedReason()]).toEqual([2, undefined])
})

test('a game that is left while the machine was too busy for it is not recorded afterwards', async () => {
  const { service, emit } = start({ script: { stopReplays: { delayMs: 5_000 } } })
  service.arm(window, game)
  await pass(0)
  for (let second = 0; second < 96; second += 1) {
    emit('stats', { cpuUsage: 97 })
    await pass(1_000)
  }
  expect(service.blockedReason()).toBe('machine-too-busy')
  service.disarm()
  // The rest of a minute runs out here. Its end must not bring back a buffer for a game that was
  // left meanwhile.
  await pass(60_000)
  expect(service.isBufferArmed()).toBe(false)
})

test('longer clips are held from the moment on in which the player wants them, also after quick second thoughts', async () => {
  const { service, starts, callsOf } = start({ script: { adjustReplays: { delayMs: 100 } } })
  service.arm(window, game)
  await pass(0)
  // The second wish comes at 50 ms, while the first change is under way until 100. It isn't lost:
  // another change follows and ends at 200. The buffers are 60 + 10 and 300 + 10 seconds long.
  for (const seconds of [60, 300]) {
    chosen.clipLengthSeconds = seconds
    service.reapplyClipSettings()
    await pass(50)
  }
  await pass(100)
  expect(callsOf('adjustReplays').map(([to]) => to)).toMatchObject([{ bufferSecond: 70 }, { bufferSecond: 310 }])
  expect([service.armedClipLengthSeconds(), starts()]).toEqual([300, 1])
})

test('a microphone that is switched off while the game changes its window is off once that is there again', async () => {
  // A copy, because the test empties the list and fills it again; the shared one must stay whole
  // for other tests.
  const shown = [...windows]
  const { service } = start({ windows: shown }, async () => ({ found: shown.length > 0 }) as GameWindowInfo)
  service.arm(window, game)
  await pass(0)
  shown.length = 0
  chosen.recordMicrophoneAudio = false
  service.reapplyMicrophone()
  await pass(1_000)
  shown.push(...windows)
  await pass(5_000)
  // A cut is refused while the buffer holds sound of a microphone that is switched off, so a clip
  // here proves that the buffer runs without it.
  expect(await service.captureClip()).toMatchObject({ ok: true })
})

test('what was armed for a game that goes away while it starts is armed for the next one', async () => {
  const { service, starts, script } = start({ script: { startReplays: { delayMs: 500 } } })
  service.arm(window, game)
  await pass(100)
  script.startReplays = 'work'
  service.arm({ ...window, processName: 'other.exe' }, otherGame)
  // At 600 ms in all, the first start, due at 500, is over and the one for the other game has
  // followed.
  await pass(500)
  expect([starts(), service.armedWindowExecutable()]).toEqual([2, 'other.exe'])
})

test('shutting down in the middle of an arming leaves no buffer behind', async () => {
  const { service, package: recorder } = start({ script: { startReplays: { delayMs: 500 } } })
  service.arm(window, game)
  await pass(100)
  // Begun while the start still needs 400 ms, and awaited after the clock has moved on. The
  // package itself is asked at the end, as the service lets go of it on shutdown.
  const ended = service.shutdown()
  await pass(400)
  await ended
  expect(await recorder.getReplayState()).toBe('stopped')
})

/** An old version of the package, which always brings its own sources. */
function withoutOptOut({ package: recorder }: ReturnType<typeof createScriptedRecorder>, inputs: boolean) {
  // Replaces `createSettingsBuilder` and passes everything else through. The original `build` is
  // kept in a variable before it is overwritten, or the new one would call itself. With `inputs`
  // false the settings carry no list of inputs, so there is nothing to take the microphone out of.
  const old: RecorderPackage = new Proxy(recorder, {
    get(target, name) {
      if (name !== 'createSettingsBuilder') return Reflect.get(target, name) as unknown
      return async () => {
        const builder = await target.createSettingsBuilder()
        delete builder.addAudioDefaultCapture
        const build = builder.build.bind(builder)
        builder.build = () => {
          const settings = build()
          if (!inputs) delete settings.audioSettings.inputs
          return settings
        }
        return builder
      }
    },
  })
  return old
}

test.each([
  ['is taken out of what an old package brings', true, undefined, 0],
  ['keeps the buffer off when it cannot be taken out', false, 'mic-optout-unverified', undefined],
])('a microphone that is off %s', async (_, inputs, blocked, recorded) => {
  chosen.recordMicrophoneAudio = false
  const scripted = createScriptedRecorder({ windows })
  const packages = createScriptedPackageSet()
  const service = startRecorderService({
    packages: packages.package,
    settings: { get: (name: keyof typeof chosen) => chosen[name] } as never,
    stagingFolder: folder,
    spareFolder: folder,
    findGameWindow: async () => undefined,
  })
  // Armed before the package is there: the service has to remember the game until the package
  // arrives.
  service?.arm(window, game)
  packages.arrive('recorder', withoutOptOut(scripted, inputs))
  await pass(60_000)
  expect(service?.blockedReason()).toBe(blocked)
  // In the second row the start ends with "microphone-stays" before `startReplays` is called, so
  // there are no settings and the length is undefined.
  const settings = scripted.callsOf('startReplays')[0]?.[1] as CaptureSettings | undefined
  expect(settings?.audioSettings.inputs?.length).toBe(recorded)
  // This service was not made by `start`, so the cleanup after each test doesn't know it.
  service?.stop()
})

test.each([
  ['goes on with another microphone', 'work', 1],
  ['is made anew by a recorder that knows no other way', error('no'), 2],
] as const)('a buffer %s, and a clip after it was switched off has none', async (_, adjustReplays, startsEach) => {
  const { service, starts, callsOf, settingsOfLastStart } = start({ script: { adjustReplays } })
  // The input devices of the newest settings in force. Refused adjustments are noted as calls too,
  // so they count only where the script lets them work; otherwise the last start decides.
  const inputs = () => {
    const adjusted = adjustReplays === 'work' ? callsOf('adjustReplays').at(-1)?.[1] : undefined
    return ((adjusted as CaptureSettings | undefined) ?? settingsOfLastStart()).audioSettings.inputs
  }
  service.arm(window, game)
  await pass(0)
  expect(inputs()).toMatchObject([{ tracks: 5 }])
  chosen.microphoneDeviceId = 'microphone'
  service.reapplyMicrophone()
  await pass(0)
  expect([inputs(), starts()]).toMatchObject([[{ id: 'microphone' }], startsEach])

  chosen.recordMicrophoneAudio = false
  service.reapplyMicrophone()
  // No time has passed since the switch, so the buffer still holds what the microphone heard: the
  // cut is refused, yet the service says that clips are possible in a moment.
  expect([await service.captureClip(), service.isStarting()]).toMatchObject([{ reason: 'buffer-disarmed' }, true])
  await pass(0)
  expect([inputs(), service.armedWithIsolatedMic()]).toEqual([[], false])
  expect(await service.captureClip()).toMatchObject({ ok: true })
})
