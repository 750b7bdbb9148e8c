/*
 * Runs a real coordinator with a real index, importer and notes in a temporary folder, and feeds
 * it stream events through four news channels. The tests steer it by changing shared variables
 * (the game, the recordings folder, whether a recording is watched), which the options read anew
 * at each call. Results are read from the lines and ids that the journal collects, from the index
 * and from the count of library refreshes. Everything is built again before each test and stopped
 * after it, since the coordinator leaves timers and listeners behind.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ObsStatus } from '../../../shared/bridge/obs.ts'
import { newTempFolder } from '../../files/test/temp-folder.ts'
import { createNews } from '../../../shared/news.ts'
import type { StreamJournal } from '../sessions/stream-journal.ts'
import type { CameraChange, FinishedRecording, StreamEnd, StreamStart } from '../stream-events.ts'
import { createFoundRecordings } from './found-recordings.ts'
import { createRecordingImport, type RecordingImport } from './recording-import.ts'
import { createStreamNotes, type StreamNotes } from './stream-notes.ts'
import { noStreamSessions } from './test/no-stream-sessions.ts'
import { sampleVod } from './test/sample-vod.ts'
import { VOD_SETTINGS } from './test/vod-settings.ts'
import { systemTextsIn } from '../../texts/system-texts.ts'
import { createVodCoordinator, type VodCoordinator } from './vod-coordinator.ts'
import { createVodIndex, type VodIndex } from './vod-index.ts'

const settings = () => VOD_SETTINGS
const DAY_MS = 24 * 3600_000

let lines: object[]
let removed: string[]
let game: string
/** The streaming program's, once it is known. */
let folder: string | undefined
let isWatched = false
let index: VodIndex
let importer: RecordingImport
let notes: StreamNotes
let coordinator: VodCoordinator
const refreshLibrary = vi.fn<() => void>()
const [started, stopped] = [createNews<StreamStart>(), createNews<StreamEnd>()]
const [recorded, camera] = [createNews<FinishedRecording>(), createNews<CameraChange>()]

beforeEach(() => {
  const userData = newTempFolder('coordinator')
  let active: string | null = null
  lines = []
  removed = []
  folder = undefined
  refreshLibrary.mockReset()
  const journal: StreamJournal = {
    ...noStreamSessions.journal,
    // The coordinator stops the journal and takes in camera changes only for the stream that is
    // active here. The source's status reads the same variable, so both agree on which stream is
    // running.
    start: (id) => void (active = id),
    stop: () => void (active = null),
    activeSessionId: () => active,
    record: (moment) => lines.push(moment),
    recordGame: ({ gameName }) => lines.push({ gameName }),
    recordFacecam: ({ region }) => lines.push({ region }),
    list: async () => [
      {
        sessionClientId: 'forgotten',
        startedMs: Date.now() - 8 * DAY_MS,
        endedMs: null,
        seenMs: 0,
        moments: [],
        games: [],
        facecam: [],
      },
    ],
    remove: async (id) => void removed.push(id),
  }
  const sessions = { ...noStreamSessions, journal }
  index = createVodIndex({ userData })
  importer = createRecordingImport({
    index,
    settings,
    ffmpegPath: () => undefined,
    userData,
    accountKey: () => undefined,
    storyOf: () => undefined,
    isLive: () => false,
    upload: async () => {},
    notify() {},
    texts: () => systemTextsIn('en-US'),
  })
  notes = createStreamNotes({
    journal,
    leadMs: () => 500,
    currentGame: async () => game,
    heldGameWindow: () => ({ title: 'My Game (64-bit)' }),
  })
  coordinator = createVodCoordinator({
    source: {
      // Always connected, so whether a stream is over depends on the active id alone.
      status: () => ({ state: 'connected', recording: false, sessionClientId: active }) as ObsStatus,
      onStreamStarted: started.listen,
      onStreamStopped: stopped.listen,
      onRecordingFinished: recorded.listen,
      onCameraChanged: camera.listen,
    },
    index,
    importer,
    found: createFoundRecordings({
      index,
      importer,
      folder: () => folder,
      isOpen: () => false,
      journaled: () => [],
    }),
    notes,
    sessions,
    socialScans: { resume() {}, kick() {}, stop() {} },
    // The importer has the settings that keep recordings forever; the coordinator has a limit of
    // 30, so that pruning finds something expired.
    settings: () => ({ ...VOD_SETTINGS, keepLocalVods: 30 }),
    isInUse: () => isWatched,
    refreshLibrary,
  })
  // This also sets the launch timer of 20 seconds, which stop clears, so its tidying doesn't mix
  // with the short tests.
  coordinator.start()
})
afterEach(() => coordinator.stop())

test('what is played and seen during a stream is noted, and nothing before or after it', async () => {
  notes.noteMoment('unknown', { category: 'kill', atMs: Date.now() })
  game = 'Halo'
  started.tell({ sessionClientId: 'one', startedMs: Date.now() })
  // The coordinator has already asked for the game when the stream began. 'Halo' is still expected
  // once, so the same game twice in a row adds no line.
  await notes.noteGame()
  game = 'Chess'
  await notes.noteGame()
  // The expected game is 'My Game', from the title of the held window without its '(64-bit)', and
  // not 'Chess', the game noted last.
  notes.noteMoment('unknown', { category: 'goal', atMs: Date.now(), context: { map: 'Field' }, round: 2 })
  // Another stream's camera must leave no line, as 'one' is the active stream.
  camera.tell({ sessionClientId: 'another', atMs: 0, region: null })
  // The coordinator stops the journal before it first awaits anything, so the moment that follows
  // at once already comes too late.
  stopped.tell({ sessionClientId: 'one', startedMs: 0, endedMs: Date.now() })
  notes.noteMoment('unknown', { category: 'kill', atMs: Date.now() })
  expect(lines).toMatchObject([
    { gameName: 'Halo' },
    { gameName: 'Chess' },
    { category: 'goal', gameName: 'My Game', context: { map: 'Field' }, round: 2 },
  ])
})

test('the library is read once for changes that come together', async () => {
  await importer.streamStarted({ sessionClientId: 'one', startedMs: 1 })
  await importer.update('vod-one', { state: 'failed' })
  await importer.update('vod-one', { markerCount: 3 })
  // A changed state restarts the wait of 750 ms, while the marker count isn't part of what the
  // library shows. The wait fits into the 1000 ms that waitFor allows by default.
  await vi.waitFor(() => expect(refreshLibrary).toHaveBeenCalledOnce())
})

test('a stream that never got a recording is forgotten after a week, but not before one was looked for', async () => {
  await importer.streamStarted({ sessionClientId: 'forgotten', startedMs: Date.now() - 8 * DAY_MS })
  // Without a folder the search isn't complete, so neither the journal nor the empty record may
  // go.
  await coordinator.scanFolder()
  expect([removed.length, index.list().length]).toEqual([0, 1])
  folder = newTempFolder('recordings')
  await coordinator.scanFolder()
  expect([removed, index.list()]).toEqual([['forgotten'], []])
})

test('an old recording that is being watched goes once nobody does any more', async () => {
  // Only these two are faked: the clock that tells a recording's age stays real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  await index.upsert('vod-old', () => sampleVod({ id: 'vod-old' }))
  isWatched = true
  // The recording has expired but is in use, so this deletes nothing and sets a timer to try
  // again.
  await coordinator.prune()
  isWatched = false
  expect(index.list()).toHaveLength(1)
  // Exactly the ten minutes after which pruning is tried again.
  await vi.advanceTimersByTimeAsync(600_000)
  vi.useRealTimers()
  // The timer only sets off the pruning, which goes on asynchronously, so its result has to be
  // waited for with real timers.
  await vi.waitFor(() => expect(index.list()).toEqual([]))
})
