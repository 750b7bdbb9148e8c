/*
 * Runs the bridge against a streaming program that really writes videos, and checks what it tells
 * of streams, recordings and the camera. Each test works in its own temporary folder, which holds
 * the program's settings, its videos and the bridge's memory. A restart of Kestova is played by
 * stopping the bridge and opening another over the same folder. Flashes in the film tie the clock
 * to the files: a test notes when it made one, and `expectInPlace` looks for it in the decoded
 * video.
 */
import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { ObsStatus } from '../../../shared/bridge/obs.ts'
import { defined } from '../../../shared/defined.ts'
import { vodFiles, wallMsToVodOffsetStrict } from '../../../shared/vod-timeline.ts'
import { newTempFolder } from '../../files/test/temp-folder.ts'
import { ffmpegPath } from '../../media/test/clips.ts'
import { probeStreams } from '../../media/tool/probe-streams.ts'
import { createSecrets } from '../../runtime/system/secrets.ts'
import type { FinishedRecording } from '../stream-events.ts'
import { startObsStudio } from '../test/obs-studio.ts'
import { startStreamingProgram, type StreamingProgram } from '../test/streaming-program.ts'
import { withTrueTimes } from '../vods/recorded-times.ts'
import { createBroadcastMemory } from './broadcast-memory.ts'
import { systemTextsIn } from '../../texts/system-texts.ts'
import { createObsBridge, type ObsBridge } from './obs-bridge.ts'
import { createObsCredentialStore, type ObsCredentialStore } from './obs-credentials.ts'
import { readObsWebSocketConfig } from './obs-settings.ts'

/**
 * With all three on, going live is enough to start a recording, and the end of the stream ends it.
 */
const capture = { captureEnabled: true, startRecordOnLive: true, stopRecordOnStreamEnd: true }
/** `KESTOVA_REAL_OBS=1` also tries what is installed on this machine. */
const PROGRAMS = [
  ['a stand-in', startStreamingProgram],
  ...(process.env['KESTOVA_REAL_OBS'] === '1' ? [['OBS itself', startObsStudio] as const] : []),
] as const

/**
 * These are renewed before each test. `openBridge` replaces just the bridge, so after a restart
 * within a test `news` and `recordings` go on collecting.
 */
let folder: string
let credentials: ObsCredentialStore
let bridge: ObsBridge
let news: string[]
let recordings: FinishedRecording[]

/**
 * The memory is read from the folder again, so a second call knows what the bridge before it had
 * stored. That one isn't stopped here; a test that has started it must do so first.
 */
function openBridge() {
  const memory = createBroadcastMemory({ folder })
  bridge = createObsBridge({
    settings: () => capture,
    readConfig: readObsWebSocketConfig,
    credentials,
    memory,
    texts: () => systemTextsIn('en-US'),
  })
  bridge.onStreamStarted(({ sessionClientId }) => news.push(`started ${sessionClientId}`))
  bridge.onStreamStopped(({ sessionClientId }) => news.push(`stopped ${sessionClientId}`))
  bridge.onRecordingFinished((recording) => {
    // `news` keeps the order of events across streams and recordings, which the separate lists of
    // details couldn't show.
    news.push(recording.interrupted ? 'lost sight of the recording' : 'recorded')
    recordings.push(recording)
  })
}

// The environment has to point to the temporary folder before a bridge starts, or the settings of
// an OBS installed on this machine could be found.
beforeEach(() => {
  folder = newTempFolder('obs')
  vi.stubEnv('XDG_CONFIG_HOME', folder)
  vi.stubEnv('APPDATA', folder)
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', '')
  credentials = createObsCredentialStore({ folder, secrets: createSecrets({ keyFile: join(folder, 'key') }) })
  news = []
  recordings = []
  openBridge()
})
// Runs after a failed test as well, so fake timers and changed variables don't reach the next one.
afterEach(() => {
  bridge.stop()
  vi.useRealTimers()
  vi.unstubAllEnvs()
})

/**
 * Tries again until the status contains these values; fields that aren't named may have any value.
 */
const until = (expected: Partial<ObsStatus>) => vi.waitFor(() => expect(bridge.status()).toMatchObject(expected))
/**
 * Real time has to pass here, because the program is filming meanwhile.
 */
const pass = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

const optionsIn = (parent: string) => ({ folder: join(parent, 'videos'), settingsFolder: parent, password: 'open' })

/** When a film becomes white, in seconds. */
function flashesIn(path: string) {
  // Each frame is shrunk to a single grey pixel at 50 frames a second, so the output has one byte
  // per frame.
  const decoded = ['-v', 'error', '-i', path, '-vf', 'fps=50,scale=1:1', '-pix_fmt', 'gray', '-f', 'rawvideo', '-']
  const isWhite = [...execFileSync(ffmpegPath, decoded)].map((shade) => shade > 180)
  // Takes the first frame of each white run, so a flash that lasts several frames counts once.
  // Frame 60 gives 1.2 seconds.
  return isWhite.flatMap((is, frame) => (is && !isWhite[frame - 1] ? frame / 50 : []))
}

/** What happened at these times on the clock is where the files' times say. */
async function expectInPlace(flashes: readonly number[], recording: FinishedRecording | undefined) {
  const { files = [], lastPictureMs } = recording ?? {}
  // The true length comes from the file itself. Container and size are filled in just to complete
  // the segment.
  const measured = files.map(async ({ path, ...times }) => {
    const { durationSec } = (path !== null && (await probeStreams(ffmpegPath, path))) || {}
    return defined({ ...times, path: path ?? '', lastPictureMs, durationSec, container: 'mkv' as const, sizeBytes: 1 })
  })
  const segments = withTrueTimes(await Promise.all(measured))
  // A flash is found relative to its own file; adding the file's start gives its place in the
  // whole video.
  const seen = vodFiles(segments).flatMap(({ path, fromSec }) => flashesIn(path).map((sec) => fromSec + sec))
  // A moment that lies in none of the files becomes NaN, which is close to nothing and fails the
  // comparison.
  const told = flashes.map((atMs) => (wallMsToVodOffsetStrict(segments, atMs) ?? NaN) / 1000)
  // A precision of 0 allows a difference of less than half a second. The lists must also be
  // equally long, so a lost or extra flash fails too.
  expect(told).toEqual(seen.map((sec) => expect.closeTo(sec, 0)))
}

describe.each(PROGRAMS)('with %s', (_name, start) => {
  let program: Awaited<ReturnType<typeof start>>
  beforeEach(async () => {
    // The program has to be there first, because the bridge takes port and password from the
    // settings in its folder.
    program = await start(optionsIn(folder))
    bridge.start()
    await until({ state: 'connected' })
  })
  afterEach(() => program.close())

  test('a stream is recorded from its start to its end, with the password that OBS itself keeps', async () => {
    expect(bridge.status()).toMatchObject({ state: 'connected', recordDirectory: join(folder, 'videos') })
    await program.goLive()
    await until({ streaming: true, recording: true, recordingStartedByKestova: true })
    // The id has to be read while the stream is live, since the status drops it once stream and
    // recording are over.
    const { sessionClientId } = bridge.status()
    await pass(1000)
    const flashes = [await program.flash()]
    await pass(1000)
    await program.endStream()
    await until({ streaming: false, recording: false, sessionClientId: null })
    // The stream is told as stopped before OBS is asked to end the recording, so 'recorded' comes
    // last.
    expect(news).toEqual([`started ${sessionClientId}`, `stopped ${sessionClientId}`, 'recorded'])
    expect(recordings).toMatchObject([{ sessionClientId, startedByKestova: true, files: [{}] }])
    await expectInPlace(flashes, recordings[0])
  })

  // The recording is already running when the stream starts, so it is left alone and takes on the
  // stream's session. Since Kestova didn't start it, the end of the stream doesn't stop it, and
  // its session id stays in the status until it is over.
  test('a recording that was started by hand outlasts the stream and still belongs to it, pauses and all', async () => {
    await program.startRecording()
    await until({ recording: true })
    await program.goLive()
    await until({ streaming: true })
    const { sessionClientId } = bridge.status()
    await pass(1000)
    const flashes = [await program.flash()]
    await program.pauseRecording()
    // Three seconds are far beyond the tolerance of half a second, so the second flash would be
    // misplaced if the pause weren't taken out.
    await pass(3000)
    await program.resumeRecording()
    await program.endStream()
    await until({ streaming: false, recording: true, recordingStartedByKestova: false, sessionClientId })
    await pass(1000)
    flashes.push(await program.flash())
    expect(await program.isRecording()).toBe(true)
    await program.stopRecording()
    await until({ recording: false, sessionClientId: null })
    expect(recordings).toMatchObject([{ sessionClientId, startedByKestova: false, files: [{ pauses: [{}] }] }])
    await expectInPlace(flashes, recordings[0])
  })

  test('a recording goes on under its stream after Kestova was away, and still ends with it', async () => {
    await program.goLive()
    await until({ recording: true })
    const { sessionClientId } = bridge.status()
    await pass(1000)
    const flashes = [await program.flash()]
    await pass(1000)
    bridge.disconnect()
    await bridge.connect()
    await until({ sessionClientId, streaming: true, recording: true, recordingStartedByKestova: true })
    await program.endStream()
    await until({ recording: false })
    // Losing the connection reports the recording first and then the stream. The stream that is
    // found again starts under its old id, because its start time matches the remembered one.
    expect(news).toEqual([
      `started ${sessionClientId}`,
      'lost sight of the recording',
      `stopped ${sessionClientId}`,
      `started ${sessionClientId}`,
      `stopped ${sessionClientId}`,
      'recorded',
    ])
    // The second report is the complete one: its log began before the connection was lost, so it
    // also covers the flash from that time.
    await expectInPlace(flashes, recordings[1])
  })
})

// These tests use the simulated program even when OBS itself is tried above, as they need to drop
// connections, delay files and set scenes.
describe('when things go wrong', () => {
  let program: StreamingProgram
  beforeEach(async () => {
    program = await startStreamingProgram(optionsIn(folder))
  })
  afterEach(() => program.close())

  /** Answers its session once it is recorded. */
  async function startStream() {
    bridge.start()
    await until({ state: 'connected' })
    program.goLive()
    // A recording that Kestova starts comes after the stream has been noted, so the session id is
    // set by now.
    await until({ recording: true })
    return bridge.status().sessionClientId
  }

  test('a stream that ends while OBS is out of reach still ends the recording Kestova started', async () => {
    const sessionClientId = await startStream()
    await pass(300)
    program.dropConnections()
    await until({ state: 'disconnected', lastError: 'unreachable', streaming: false, recording: false })
    program.endStream()
    await bridge.connect()
    // The first recording is the one told as interrupted when the connection dropped. The second
    // comes after reconnecting, when the bridge finds its own recording running without a stream
    // and stops it.
    await vi.waitFor(() => expect(recordings).toHaveLength(2))
    expect(program.isRecording()).toBe(false)
    expect(recordings[1]).toMatchObject({ sessionClientId, interrupted: false, startedByKestova: true })
  })

  test.each([
    ['is still live', false],
    ['has ended meanwhile', true],
  ])('after a restart of Kestova, its recording still ends with a stream that %s', async (_, endsMeanwhile) => {
    const sessionClientId = await startStream()
    const flashes = [await program.flash()]
    await program.splitFile()
    // Unlike `disconnect`, stopping the bridge tells nothing of the recording, so exactly one is
    // expected at the end.
    bridge.stop()
    // Nobody is listening now, so the place of this flash depends on the remembered file times
    // alone.
    flashes.push(await program.flash())
    if (endsMeanwhile) program.endStream()
    openBridge()
    bridge.start()
    await until({ state: 'connected' })
    if (!endsMeanwhile) program.endStream()
    await vi.waitFor(() => expect(recordings).toHaveLength(1))
    expect(program.isRecording()).toBe(false)
    expect(recordings[0]).toMatchObject({ sessionClientId, startedByKestova: true, files: [{}, {}] })
    await expectInPlace(flashes, recordings[0])
  })

  test.each([
    ['OBS is still there', false],
    ['OBS has gone too', true],
  ])('a recording that ended while Kestova was away is handed on, once, although %s', async (_, hasGone) => {
    const sessionClientId = await startStream()
    await pass(500)
    bridge.stop()
    program.endStream()
    // With the bridge gone nothing else would stop the recording when its stream ends.
    await program.stopRecording()
    if (hasGone) await program.close()
    // The first start hands the recording on and stores that it did. The second start must find
    // that note and stay silent.
    for (let starts = 0; starts < 2; starts++) {
      openBridge()
      // Before any connection the directory can come just from the memory.
      expect(bridge.status().recordDirectory).toBe(join(folder, 'videos'))
      bridge.start()
      await until({ state: hasGone ? 'disconnected' : 'connected' })
      // Leaves time for a second report that shouldn't come.
      await pass(500)
      bridge.stop()
    }
    const files = [{ path: join(folder, 'videos', 'stream 1.mkv') }]
    expect(recordings).toMatchObject([{ sessionClientId, interrupted: true, files }])
    expect(news).toEqual([`started ${sessionClientId}`, 'lost sight of the recording', `stopped ${sessionClientId}`])
  })

  test('should Kestova be killed, it knows until when it had seen the stream', async () => {
    // `setTimeout` stays real, while the clock and the interval that stores the state are faked
    // and can jump ahead together.
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] })
    await startStream()
    vi.advanceTimersByTime(100_000)
    // Stores at 30, 60 and 90 seconds leave the last one about 10 seconds old; without them it
    // would be about 100. Each try reads the disk anew, because writing isn't awaited by the
    // bridge.
    await vi.waitFor(() => expect(Date.now() - createBroadcastMemory({ folder }).current.atMs).toBeLessThan(40_000))
  })

  test('a file that OBS began while it was out of reach has its own time', async () => {
    bridge.start()
    await until({ state: 'connected' })
    program.startRecording()
    await until({ recording: true })
    await pass(1000)
    const flashes = [await program.flash()]
    bridge.disconnect()
    // The event about the new file reaches nobody. Its path first arrives when the recording
    // stops, and must then add a second file rather than rename the first.
    await program.splitFile()
    await pass(1000)
    flashes.push(await program.flash())
    await bridge.connect()
    await program.stopRecording()
    await until({ recording: false })
    const files = ['stream 1.mkv', 'stream 2.mkv'].map((name) => ({ path: join(folder, 'videos', name) }))
    expect(recordings[1]).toMatchObject({ interrupted: false, files })
    await expectInPlace(flashes, recordings[1])
  })

  test('after a crash of OBS, its next recording is another', async () => {
    // The remembered stream began an hour ago, far outside the two minutes within which a start
    // time counts as the same. The new outputs have also run for much less than an hour, so
    // neither is taken for the old one.
    const [path, startedMs] = [join(folder, 'crashed.mkv'), Date.now() - 3600_000]
    const session = { id: 'before', startedMs, endedMs: null }
    const recording = { files: [{ path, t0Ms: startedMs }], pauses: [], startedByKestova: true, session }
    // Has to be written before the bridge is opened, since the state is recalled when it is
    // created.
    await createBroadcastMemory({ folder }).write({ atMs: Date.now(), session, recording })
    openBridge()
    // Both run before the bridge connects, so it has to learn of them by asking and not from
    // events.
    program.goLive()
    program.startRecording()
    bridge.start()
    await until({ state: 'connected', recording: true })
    const { sessionClientId } = bridge.status()
    await program.stopRecording()
    await until({ recording: false })
    expect(recordings).toMatchObject([
      { sessionClientId: 'before', files: [{ path }] },
      { sessionClientId, files: [{ path: join(folder, 'videos', 'stream 1.mkv') }] },
    ])
    expect(sessionClientId).not.toBe('before')
  })

  // The second stream begins while the first one's recording is still being ended, so a new
  // recording can't start at once. It is started when the old one has stopped.
  test('of two streams in quick succession each has its own recording', async () => {
    const first = await startStream()
    program.endStream()
    program.goLive()
    // Without this wait the next line could be met by the first recording, which may still be
    // running.
    await vi.waitFor(() => expect(recordings).toHaveLength(1))
    await until({ streaming: true, recording: true })
    const second = bridge.status().sessionClientId
    program.endStream()
    await vi.waitFor(() => expect(recordings).toHaveLength(2))
    expect(recordings.map(({ sessionClientId }) => sessionClientId)).toEqual([first, second])
    expect(first).not.toBe(second)
  })

  test('the place of the camera is told when the stream starts and whenever it changes', async () => {
    const places: unknown[] = []
    bridge.onCameraChanged(({ region }) => places.push(region))
    bridge.start()
    await until({ state: 'connected' })
    program.goLive()
    // The first report comes even without a camera, as null.
    await vi.waitFor(() => expect(places).toEqual([null]))
    const corner = { x: 0, y: 0, w: 0.25, h: 0.25 }
    const middle = { ...corner, x: 0.5 }
    // Setting the same place twice must add nothing. A wrong repeat might arrive after the second
    // round has passed, but it would show in the third, where the whole list is compared again.
    for (const [positionX, told] of [
      [0, [null, corner]],
      [0, [null, corner]],
      [960, [null, corner, middle]],
    ] as const) {
      // 480 × 270 is a quarter of a canvas of 1920 × 1080 each way, and 960 is half its width.
      const sceneItemTransform = { sourceWidth: 480, sourceHeight: 270, positionX }
      program.setScene('Scene', [{ inputKind: 'v4l2_input', sceneItemTransform }])
      await vi.waitFor(() => expect(places).toEqual(told))
    }
  })

  test('a recording that OBS begins late and splits is told file by file', async () => {
    await program.close()
    // The first picture comes two seconds after the recording is reported. Taking the report as
    // the start of the film would misplace the flashes by that much.
    program = await startStreamingProgram({ ...optionsIn(folder), writesAfterMs: 2000 })
    bridge.start()
    await until({ state: 'connected' })
    program.startRecording()
    // Longer than the delay, so the flash is certain to be filmed.
    await pass(3000)
    const flashes = [await program.flash()]
    await program.splitFile()
    await pass(1000)
    flashes.push(await program.flash())
    await program.stopRecording()
    await until({ recording: false })
    expect(recordings[0]?.files).toHaveLength(2)
    await expectInPlace(flashes, recordings[0])
  })

  test('a port and password that OBS had before give way to those in its settings; without any it waits for the player', async () => {
    // The outdated entry must neither prevent the connection nor survive it: what worked is stored
    // in its place.
    credentials.store({ port: 9, password: 'old' })
    bridge.start()
    await until({ state: 'connected' })
    await vi.waitFor(() => expect(credentials.read()).toEqual({ port: program.port, password: 'open' }))
    // An empty folder leaves no settings to read, so the password given to `connect` is the one
    // that counts.
    vi.stubEnv('XDG_CONFIG_HOME', newTempFolder('no-obs'))
    vi.stubEnv('APPDATA', process.env['XDG_CONFIG_HOME'])
    expect(await bridge.connect({ password: 'wrong' })).toMatchObject({
      state: 'auth-failed',
      lastError: 'auth-failed',
    })
    // A password that was refused doesn't replace the stored one.
    expect(credentials.read()?.password).toBe('open')
  })

  test('it tries again by itself, but not after the player has disconnected it', async () => {
    bridge.start()
    await until({ state: 'connected' })
    // Faked after connecting, so that the wait before the next attempt can be skipped.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    program.dropConnections()
    await vi.waitFor(() => expect(bridge.status().state).toBe('disconnected'))
    await vi.advanceTimersByTimeAsync(5000)
    // The attempt has begun by now, and real timers let it and the polling finish.
    vi.useRealTimers()
    await until({ state: 'connected' })
    expect(bridge.disconnect({ forget: true })).toMatchObject({ state: 'disconnected', credentialsStored: false })
    expect(credentials.exists()).toBe(false)
    // Ends the rest that the player's disconnect imposed. The stored credentials are gone, so they
    // must come from the settings of OBS again.
    bridge.settingsChanged()
    await until({ state: 'connected' })
  })
})
