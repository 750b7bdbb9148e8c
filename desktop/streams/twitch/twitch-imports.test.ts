/*
 * Checks how a missed stream is fetched from Twitch afterwards: when it is tried, when it is given
 * up and what is left behind. Twitch's answers, the download and the notices are stubs, while the
 * files are real ones in a temporary folder. The code under test changes the shared vod through
 * update, and the tests read the result there. Timeouts are faked, so pass moves the clock and
 * then waits until the import rests again.
 */
import { existsSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type Patch, patched } from '../../../shared/defined.ts'
import type { VodRecord } from '../../../shared/records/vod.ts'
import { newTempFolder } from '../../files/test/temp-folder.ts'
import type { TwitchArchive } from '../sessions/server-sessions.ts'
import type { RecordingImport } from '../vods/recording-import.ts'
import { sampleVod, STREAM_START_MS } from '../vods/test/sample-vod.ts'
import { systemTextsIn } from '../../texts/system-texts.ts'
import { createTwitchImports, type TwitchImportOptions, type TwitchImports } from './twitch-imports.ts'
import { TwitchVodError } from './twitch-video.ts'

const MINUTE_MS = 60_000
const found: TwitchArchive = { status: 'FOUND', videoId: '7', createdAtMs: null, durationSec: 10 }
const video = { variantUrl: 'https://twitch.test/7.m3u8', bitsPerSec: 8000, totalSec: 10, mutedSec: 0 }

let folder: string
let vod: VodRecord
let others: VodRecord[]
let imports: TwitchImports
let isWanted: boolean
let account: string
const importRecording = vi.fn<RecordingImport['importRecording']>(async () => undefined)
const archiveOf = vi.fn<TwitchImportOptions['archiveOf']>()
const resolve = vi.fn<TwitchImportOptions['resolve']>()
const download = vi.fn<NonNullable<TwitchImportOptions['download']>>()
const notify = vi.fn<(text: string) => void>()

const stream = { sessionClientId: 'one', startedMs: STREAM_START_MS, endedMs: STREAM_START_MS + 10_000 }
/**
 * Puts the patched record in vod, so a reference taken earlier may be out of date.
 */
const change = (patch: Patch<VodRecord>) => (vod = patched(vod, patch))
/**
 * A function gets the record as it is now and may return nothing, which leaves it alone. The id
 * plays no part, as there is one record to change.
 */
const update: RecordingImport['update'] = async (_id, wanted) => {
  const patch = typeof wanted === 'function' ? wanted(vod) : wanted
  return patch && change(patch)
}

beforeEach(() => {
  // Date stays real, so a test that needs a recent start counts back from Date.now().
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  folder = newTempFolder('twitch-imports')
  isWanted = true
  account = 'streamer'
  // Comes before the default answers, which a reset would wipe.
  for (const stub of [importRecording, archiveOf, resolve, download, notify]) stub.mockReset()
  archiveOf.mockResolvedValue(found)
  resolve.mockResolvedValue(video)
  download.mockImplementation(async ({ output }) => writeFileSync(output, 'video'))
  // The account matches the one signed in above; an import waits while the two differ.
  vod = sampleVod({ state: 'recording', accountKey: 'streamer' })
  others = []
  imports = createTwitchImports({
    index: { get: () => vod, list: () => [vod, ...others] },
    importer: { update, showProgress() {}, importRecording },
    isWanted: () => isWanted,
    isLive: () => false,
    accountKey: () => account,
    archiveOf,
    resolve,
    download,
    ffmpegPath: () => 'ffmpeg',
    folder,
    notify,
    texts: () => systemTextsIn('en-US'),
  })
})
afterEach(() => {
  imports.stop()
  vi.useRealTimers()
})

/** Lets so much time pass, and what is due in it come to its end. */
async function pass(minutes: number) {
  vi.advanceTimersByTime(minutes * MINUTE_MS)
  await vi.waitFor(() => {
    // A waiting import has come to rest once one timer, that of its next try, is set.
    // "downloading" is not in the list, so a running download is waited for.
    const state = vod.twitchImport?.state ?? 'over'
    expect(state === 'waiting' ? vi.getTimerCount() : state).toBeOneOf([1, 'failed', 'over'])
  })
}

test('a stream that nobody recorded is fetched once Twitch has it', async () => {
  // A stream that is still live costs no attempt and is asked for again after 10 minutes. No
  // answer at all counts as the first attempt, and the next comes 5 minutes later.
  archiveOf
    .mockResolvedValueOnce({ ...found, status: 'LIVE' })
    .mockResolvedValueOnce(undefined)
    .mockResolvedValueOnce({ ...found, createdAtMs: STREAM_START_MS - 45_000 })
  // 150 s are 2.5 minutes, which the notice rounds to 3.
  resolve.mockResolvedValueOnce({ ...video, mutedSec: 150 })
  await imports.streamStopped(stream, false)
  await pass(1)
  expect(archiveOf).not.toHaveBeenCalled()
  await pass(1)
  expect(vod.twitchImport).toEqual({ state: 'waiting', attempts: 0 })
  await pass(10)
  expect(vod.twitchImport).toEqual({ state: 'waiting', attempts: 1 })
  await pass(5)
  expect(vod).not.toHaveProperty('twitchImport')
  expect(vod).toMatchObject({ platform: 'twitch', twitchVideoId: '7', twitchMutedSec: 150 })
  // The start that Twitch gives, 45 s earlier than the one noted here, wins.
  expect(importRecording).toHaveBeenCalledWith(expect.stringMatching(/Stream .*\.mp4$/), {
    sessionClientId: 'one',
    startedMs: STREAM_START_MS - 45_000,
    endedMs: vod.streamEndedMs,
  })
  expect(notify).toHaveBeenCalledWith(expect.stringContaining('muted 3 minutes'))
})

test.each<[what: string, prepare: () => unknown, reason: string, notice: string]>([
  [
    'an account that is not linked',
    () => archiveOf.mockResolvedValue({ ...found, status: 'NOT_LINKED' }),
    'not-linked',
    'link your',
  ],
  [
    'a stream that Twitch did not keep',
    () => archiveOf.mockResolvedValue({ ...found, status: 'NO_ARCHIVE' }),
    'no-archive',
    'did not save',
  ],
  [
    'a video for subscribers',
    () => resolve.mockRejectedValue(new TwitchVodError('forbidden', '')),
    'forbidden',
    'subscribers',
  ],
])('%s ends the import at once, and the player may try again', async (_what, prepare, reason, notice) => {
  prepare()
  await imports.streamStopped(stream, false)
  await pass(2)
  // These refusals end it after one attempt, where a download that breaks off gets five.
  expect(vod.twitchImport).toEqual({ state: 'failed', attempts: 1, reason })
  expect(notify).toHaveBeenCalledWith(expect.stringContaining(notice))
  archiveOf.mockResolvedValue(found)
  resolve.mockResolvedValue(video)
  expect(await imports.retry('vod-one')).toBe(true)
  // A retry is due at once, without the two minutes that follow a stream's end.
  await pass(0)
  expect(importRecording).toHaveBeenCalledOnce()
})

test('it gives up after five attempts', async () => {
  download.mockRejectedValue(new Error('cut off'))
  await imports.streamStopped(stream, false)
  // Four waits for four attempts; the fifth attempt follows after another 60 minutes and is the
  // last.
  for (const minutes of [2, 5, 15, 30]) await pass(minutes)
  expect(vod.twitchImport).toMatchObject({ state: 'waiting', attempts: 4 })
  await pass(60)
  expect(vod.twitchImport).toMatchObject({ state: 'failed', attempts: 5, reason: 'failed' })
  // The attempts share one path, so failed ones do not leave files under several names.
  expect(new Set(download.mock.calls.map(([{ output }]) => output)).size).toBe(1)
  expect(notify).toHaveBeenCalledOnce()
})

const recorded = { path: 'own.mp4', t0Ms: 0, endedMs: 1, container: 'mp4', sizeBytes: 1 } as const
test.each([
  ['the player dismisses', () => imports.dismiss('vod-one'), { twitchImportDismissed: true, segments: [] }],
  [
    'another recording replaces',
    () => change({ segments: [recorded], twitchImport: undefined }),
    { segments: [recorded] },
  ],
])('what %s leaves no file', async (_, whileLoading, left) => {
  let output = ''
  let isEnded = false
  // The change comes while the download runs. The progress reported after it must not bring the
  // import back to the record, and the signal has to be aborted by then.
  download.mockImplementation(async (job) => {
    output = job.output
    writeFileSync(output, 'video')
    await whileLoading()
    job.onProgress(0.5)
    isEnded = job.signal.aborted
  })
  await imports.streamStopped(stream, false)
  await pass(2)
  // Deleting may come after the state has settled, so this waits for it.
  await vi.waitFor(() => expect([isEnded, existsSync(output)]).toEqual([true, false]))
  expect(vod).toMatchObject(left)
  expect(vod.twitchImport).toBeUndefined()
  expect([importRecording.mock.calls, notify.mock.calls]).toEqual([[], []])
})

test('a recorded stream, and one that the player does not want, are left alone', async () => {
  await imports.streamStopped(stream, true)
  const startedMs = Date.now() - 3_600_000
  change({ streamStartedMs: startedMs })
  // This recording in another record runs from 1 s before the stream's start to 1 s after it, so
  // the stream counts as recorded.
  const segment = { path: 'both.mp4', t0Ms: startedMs - 1000, endedMs: startedMs + 1000, container: 'mp4' as const }
  others = [sampleVod({ id: 'vod-before', segments: [{ ...segment, sizeBytes: 1 }] })]
  await imports.resume()
  isWanted = false
  await imports.streamStopped(stream, false)
  expect(vod).not.toHaveProperty('twitchImport')
})

test('an import goes on after a new start, and makes way for the stream when that is live again', async () => {
  change({ streamStartedMs: Date.now() - 3_600_000 })
  await imports.resume()
  expect(vod.twitchImport).toEqual({ state: 'waiting', attempts: 0 })
  // The import is still waiting for its first try, so Twitch must not have been asked when it is
  // dropped.
  await imports.streamStarted(stream)
  await pass(1)
  expect(vod).not.toHaveProperty('twitchImport')
  expect(archiveOf).not.toHaveBeenCalled()
})

test('it waits as long as another player is signed in', async () => {
  account = 'another'
  await imports.streamStopped(stream, false)
  // Both tries fall due under the wrong account: they use up no attempt and do not ask Twitch, but
  // the import stays planned.
  await pass(2)
  await pass(10)
  expect([vod.twitchImport, archiveOf.mock.calls]).toEqual([{ state: 'waiting', attempts: 0 }, []])
  account = 'streamer'
  await pass(10)
  expect(importRecording).toHaveBeenCalledOnce()
})

test('what a download left that was ended with the program goes with the import', async () => {
  const outputPath = join(folder, 'stream.mp4')
  writeFileSync(`${outputPath}.part`, 'half a video')
  // No download runs in this test: the path in the record is all that leads to the part file.
  change({ twitchImport: { state: 'downloading', attempts: 1, outputPath } })
  await imports.dismiss('vod-one')
  expect(readdirSync(folder)).toEqual([])
})
