/*
 * Runs the stream sessions together with the recording importer, a real index on disk and a
 * service started for the tests. The helper stream() plays a whole stream through them, from its
 * start to the finished recording file, and the tests then compare the index with what reached the
 * service. The signed-in account is a variable that the callbacks read at each call, so a test can
 * switch players midway.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { type SignedInService, startSignedInService } from '../../../tests/signed-in-service.ts'
import { newTempFolder } from '../../files/test/temp-folder.ts'
import { ffmpegPath } from '../../media/test/clips.ts'
import { createRecordingFile } from '../test/recording-file.ts'
import { createRecordingImport, type RecordingImport } from '../vods/recording-import.ts'
import { VOD_SETTINGS } from '../vods/test/vod-settings.ts'
import { systemTextsIn } from '../../texts/system-texts.ts'
import { createVodIndex, type VodIndex } from '../vods/vod-index.ts'
import { createStreamSessions, type StreamSessions } from './stream-sessions.ts'

let service: SignedInService
let userData: string
let account: string | undefined
let index: VodIndex
let importer: RecordingImport
/**
 * The importer and the sessions need each other. The importer is created first and reaches this
 * variable only through callbacks, which run after it has been set.
 */
let sessions: StreamSessions

beforeAll(async () => {
  service = await startSignedInService()
})
afterAll(() => service.stop())

beforeEach(async () => {
  await service.reset()
  userData = newTempFolder('sessions')
  account = 'streamer'
  index = createVodIndex({ userData })
  importer = createRecordingImport({
    index,
    settings: () => ({ ...VOD_SETTINGS, socialMoments: false }),
    ffmpegPath: () => ffmpegPath,
    userData,
    // Read at the time of the call, so a change of `account` takes effect without building
    // anything anew.
    accountKey: () => account,
    storyOf: (vod) => sessions.storyOf(vod),
    isLive: () => false,
    upload: (id) => sessions.uploadVodMoments(id),
    notify() {},
    texts: () => systemTextsIn('en-US'),
  })
  sessions = createStreamSessions({
    userData,
    index,
    importer,
    service: service.api,
    accountKey: () => account,
    killCounts: () => undefined,
    twitch: {
      addresses: { graphqlUrl: '', playlistUrl: '', clientId: '' },
      isWanted: () => false,
      ffmpegPath: () => ffmpegPath,
      folder: userData,
      notify() {},
      texts: () => systemTextsIn('en-US'),
    },
  })
})

const region = { x: 0.7, y: 0.7, w: 0.2, h: 0.2 }

/** A stream of some seconds with kills in it, and its recording. */
async function stream(lengthSec: number, kills: readonly number[]) {
  // Set back by the stream's length, so that a stream of 20 seconds ends now and no test has to
  // wait for it.
  const startedMs = Date.now() - lengthSec * 1000
  const endedMs = Date.now()
  const live = { sessionClientId: 'one', startedMs }
  const { journal } = sessions
  // The importer has to hear of the stream first: the sessions report only a stream whose owner
  // they find in the index.
  await importer.streamStarted(live)
  await sessions.streamStarted(live)
  journal.start('one', startedMs)
  // One second before the stream, so its span in the recording must be cut to begin at 0.
  journal.recordGame({ atMs: startedMs - 1000, gameName: 'Halo' })
  journal.recordFacecam({ atMs: startedMs + 1000, region })
  for (const sec of kills)
    journal.record({ atMs: startedMs + sec * 1000, category: 'kill', source: 'gep-event', owGameId: 'any' })
  journal.stop(endedMs)
  await importer.streamStopped({ ...live, endedMs })
  await sessions.streamStopped({ ...live, endedMs })

  const recording = createRecordingFile(join(userData, 'stream.mkv'))
  recording.growTo(lengthSec * 1000)
  await recording.close()
  // The file begins at the very start of the stream, so a kill at second 10 has to land at an
  // offset of 10000.
  await importer.recordingFinished({
    sessionClientId: 'one',
    streamStartedMs: startedMs,
    streamEndedMs: endedMs,
    files: [{ path: recording.path, t0Ms: startedMs, endedMs }],
    startedByKestova: true,
    interrupted: false,
  })
}

/**
 * What the service holds for the stream, written in the same form as the test's own list, so that
 * the two can be compared directly.
 */
const serverMoments = async () => {
  const id = index.get('vod-one')?.serverSessionId
  const { moments } = await service.call<{ moments: { kind: string; offsetMs: number }[] }>(
    'GET',
    `/api/stream-sessions/${id}/moments`,
  )
  return moments.map(({ kind, offsetMs }) => `${kind} at ${offsetMs}`)
}

test('the moments of a stream stand where they happened in its recording, and on the service', async () => {
  // The kill at second 300 lies outside the 20 seconds of recording and has to vanish. The other
  // three are 4 seconds apart and add a multikill, placed at the last of them.
  await stream(20, [10, 14, 18, 300])
  const vod = index.get('vod-one')
  expect(vod).toMatchObject({
    state: 'ready',
    segments: [{ path: join(userData, 'stream.mp4') }],
    gameNames: ['Halo'],
    games: [{ offsetMs: 0, name: 'Halo' }],
    facecam: [{ offsetMs: 1000, region }],
    momentsUploaded: true,
  })
  const moments = vod?.moments.map(({ category, offsetMs }) => `${category} at ${offsetMs}`)
  expect(moments).toEqual(['kill at 10000', 'kill at 14000', 'kill at 18000', 'multikill at 18000'])
  // The recording was turned into an MP4 file, and the original must be gone.
  expect(existsSync(join(userData, 'stream.mkv'))).toBe(false)
  expect(await serverMoments()).toEqual(moments)
  // Two changes are expected: the stream's end with its length, then the finished recording with
  // its games.
  const changes = (await service.requests()).filter(({ route }) => route.startsWith('PATCH /api/stream-sessions/'))
  expect(changes.map(({ body }) => body)).toMatchObject([
    { durationSec: 20 },
    { status: 'READY', durationSec: 20, gameNames: ['Halo'] },
  ])

  // With the stream starting 1000 ms before the recording, a laugh at 2000 in the recording stands
  // at 3000 in the stream, which is the offset the service must get.
  await importer.update('vod-one', {
    streamStartedMs: (vod?.streamStartedMs ?? 0) - 1000, // the recording begins a second later
    socialScan: { state: 'done', laughterChecked: true },
    socialMoments: [{ id: 'laugh', offsetMs: 2000, durationMs: 900, category: 'laughter', score: 0.81234 }],
  })
  await sessions.sendSocialMoments(index.get('vod-one')!)
  expect(index.get('vod-one')?.socialUploaded).toBe(true)
  // The social moments come in addition: the kills sent earlier stay as they were.
  expect(await serverMoments()).toEqual(['laughter at 3000', ...(moments ?? [])])
})

test('a recording that ran on through the next stream has what happened in both', async () => {
  const { journal } = sessions
  const startedMs = Date.now() - 8000
  // Gives stream 'two' an entry in the index without segments. Only such a stream may be joined to
  // another one's recording.
  await importer.streamStarted({ sessionClientId: 'two', startedMs })
  journal.start('two', startedMs)
  journal.recordGame({ atMs: startedMs, gameName: 'Chess' })
  journal.record({ atMs: startedMs + 3000, category: 'goal', source: 'gep-event', owGameId: 'any' })
  journal.stop(startedMs + 5000)
  // Stream 'one' began 20 seconds ago and 'two' 8 seconds ago, so 'two' falls 12 seconds into this
  // recording, and its goal at about 15 seconds.
  await stream(20, [2])
  expect(index.get('vod-one')).toMatchObject({
    gameNames: ['Halo', 'Chess'],
    moments: [{ category: 'kill', offsetMs: 2000 }, { category: 'goal' }],
  })
})

const sessionCalls = async () =>
  (await service.requests()).filter(({ route }) => route.includes('/api/stream-sessions'))

test('only the player who streamed sends the moments, whoever signs in meanwhile', async () => {
  // Begins while nobody is signed in, so this stream has no owner, whoever signs in later.
  account = undefined
  await importer.streamStarted({ sessionClientId: 'signed-out', startedMs: Date.now() })
  account = 'streamer'
  await importer.streamStarted({ sessionClientId: 'one', startedMs: Date.now() - 2000 })
  // The stream already belongs to 'streamer', so starting it again in the helper must not hand it
  // to this account.
  account = 'another'
  await stream(2, [1])
  await sessions.streamStarted({ sessionClientId: 'signed-out', startedMs: Date.now() })
  expect(await sessionCalls()).toEqual([])
  // The recording is still imported on this computer; just its moments remain unsent.
  expect(index.get('vod-one')).toMatchObject({ state: 'ready', momentsUploaded: false })
})
