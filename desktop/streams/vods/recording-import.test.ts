/*
 * Runs the import of recordings against a real index and real ffmpeg in a new temporary folder,
 * while the notices and the service are mock functions. A test makes clips on the disk, reports
 * them through `finished` or straight to the importer, and then reads the record back from the
 * index and the files from the folder. The index, the importer and the videos share that one
 * folder, so calling `open` again in the middle of a test acts as a new start of the program that
 * finds the records of the last one.
 */
import { execFileSync } from 'node:child_process'
import { openSync, closeSync, existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { hasRoomFor } from '../../files/free-bytes.ts'
import { newTempFolder } from '../../files/test/temp-folder.ts'
import { ffmpegPath, makeClip } from '../../media/test/clips.ts'
import { readDuration } from '../../media/clips/video-duration.ts'
import { createRecordingFile } from '../test/recording-file.ts'
import { createRecordingImport, type RecordingImport, type RecordingImportOptions } from './recording-import.ts'
import { STREAM_START_MS } from './test/sample-vod.ts'
import { systemTextsIn } from '../../texts/system-texts.ts'
import { VOD_SETTINGS } from './test/vod-settings.ts'
import { createVodIndex, type VodIndex } from './vod-index.ts'

// With `spy` the real function still runs, so the disk counts as full only where a test overrides
// an answer.
vi.mock('../../files/free-bytes.ts', { spy: true })

let folder: string
let index: VodIndex
let importer: RecordingImport
const notify = vi.fn<(text: string) => void>()
const upload = vi.fn<(id: string) => Promise<void>>(async () => {})

const at = (name: string) => join(folder, name)

/**
 * Options given by a test are spread last and replace the defaults. The default `storyOf` knows no
 * story, so recordings get no moments.
 */
function open(options: Partial<RecordingImportOptions> = {}) {
  index = createVodIndex({ userData: folder })
  importer = createRecordingImport({
    index,
    settings: () => VOD_SETTINGS,
    ffmpegPath: () => ffmpegPath,
    userData: folder,
    accountKey: () => 'player',
    storyOf: () => undefined,
    isLive: () => false,
    upload,
    notify,
    texts: () => systemTextsIn('en-US'),
    ...options,
  })
}

beforeEach(() => {
  folder = newTempFolder('recordings')
  notify.mockReset()
  upload.mockClear()
  open()
})
// A recheck timer or a queued import would otherwise run on into the next test.
afterEach(() => importer.stop())

/**
 * The session is the same for each call, so all files gather in `vod-one`. `startSec` places a
 * file on the stream: 10 makes it run from second 10 to second 12.
 */
const finished = (path: string, startSec = 0, interrupted = false) =>
  importer.recordingFinished({
    sessionClientId: 'one',
    streamStartedMs: STREAM_START_MS,
    streamEndedMs: null,
    files: [{ path, t0Ms: STREAM_START_MS + startSec * 1000, endedMs: STREAM_START_MS + (startSec + 2) * 1000 }],
    startedByKestova: true,
    interrupted,
  })

// The later file is reported first, yet the segments must come out by their start: `early` at 0,
// then `taken` at 10.
test('the recordings of one stream become MP4 files, one after the other', async () => {
  const toldStates: string[] = []
  importer.onUpdated(({ state }) => toldStates.push(state))
  await importer.streamStarted({ sessionClientId: 'one', startedMs: STREAM_START_MS })
  // A download that failed earlier must vanish from the record once the stream turns out to have
  // been recorded here.
  await importer.update('vod-one', { twitchImport: { state: 'failed', attempts: 1, reason: 'not-linked' } })
  // This occupies the name that `taken.mkv` would get, which is why the result is called
  // `taken-2.mp4` and the existing file isn't overwritten.
  makeClip(at('taken.mp4'))
  await Promise.all([finished(makeClip(at('taken.mkv')), 10), finished(makeClip(at('early.mkv')))])

  const vod = index.get('vod-one')
  expect(vod).toMatchObject({ state: 'ready', accountKey: 'player', streamStartedMs: STREAM_START_MS })
  expect(vod).not.toHaveProperty('twitchImport')
  expect(vod?.segments.map(({ path, container }) => [path, container])).toEqual([
    [at('early.mp4'), 'mp4'],
    [at('taken-2.mp4'), 'mp4'],
  ])
  expect(vod?.segments[0]?.durationSec).toBeCloseTo(2, 1)
  expect(readdirSync(folder).filter((name) => /mkv|trimming/.test(name))).toEqual([])
  expect(existsSync(vod?.posterPath ?? '')).toBe(true)
  expect(toldStates[0]).toBe('recording')
  expect(notify).toHaveBeenLastCalledWith('Your stream is ready — 0 moments found.')
  expect(upload).toHaveBeenLastCalledWith('vod-one')
})

test('a recording that broke off is saved, though it does not say how long it is', async () => {
  // Three colours give a clip of three seconds, the length expected of the saved file below.
  const whole = makeClip(at('whole.mkv'), { colors: ['red', 'blue', 'lime'] })
  const broken = openSync(at('broken.mkv'), 'w')
  // Into a pipe, so that nothing can be added to the header at the end.
  const args = ['-v', 'error', '-i', whole, '-c', 'copy', '-f', 'matroska', 'pipe:1']
  execFileSync(ffmpegPath, args, { stdio: ['ignore', broken, 'inherit'] })
  closeSync(broken)

  await finished(at('broken.mkv'))
  expect(index.get('vod-one')).toMatchObject({ state: 'ready', segments: [{ path: at('broken.mp4') }] })
  expect(await readDuration(at('broken.mp4'))).toBeCloseTo(3, 1)
  expect(existsSync(at('broken.mkv'))).toBe(false)
})

// The file is still held open by its writer, so the import puts the record back to `recording`
// instead of converting half a file. Nobody reports the recording a second time: the recheck that
// was set then has to finish it after `close`.
test('a recording that was lost sight of while it was paused is left alone until it has ended', async () => {
  const recording = createRecordingFile(at('paused.mkv'))
  recording.growTo(1000)
  await vi.waitFor(() => expect(existsSync(at('paused.mkv'))).toBe(true))
  await finished(at('paused.mkv'), 0, true)
  expect(index.get('vod-one')).toMatchObject({ state: 'recording', interrupted: true })

  recording.growTo(3000)
  await recording.close()
  await vi.waitFor(() => expect(index.get('vod-one')?.state).toBe('ready'))
  expect(await readDuration(at('paused.mp4'))).toBeCloseTo(3, 1)
})

// Only `one.mkv` is reported. The starts are counted back from the last picture at second 9, not
// from the end of the stream at 10: with two seconds a film, `three` starts at 7, `two` at 5 and
// `one` at 3. `three.mp4` is a copy, so it adds no segment, but it takes the name and leaves
// `three-2.mp4` for the conversion.
test('a recording that went on in further files without a word is imported as a whole, up to its last picture', async () => {
  const film = readFileSync(makeClip(at('film.mkv')))
  await wait(2500) // what is older is of another evening
  const t0Ms = Date.now()
  // OBS may copy a file to MP4 once it has closed it.
  for (const name of ['one.mkv', 'two.mkv', 'three.mkv', 'three.mp4']) {
    writeFileSync(at(name), film)
    // The pause gives the files distinct times in the order of the recording.
    await wait(100)
  }
  await importer.recordingFinished({
    sessionClientId: 'one',
    streamStartedMs: t0Ms,
    streamEndedMs: t0Ms + 10_000,
    files: [{ path: at('one.mkv'), t0Ms, endedMs: t0Ms + 10_000 }],
    lastPictureMs: t0Ms + 9000,
    startedByKestova: true,
    interrupted: false,
  })
  const files = index.get('vod-one')?.segments.map(({ path, t0Ms: startMs }) => [path, (startMs - t0Ms) / 1000])
  expect(files).toEqual([
    [at('one.mp4'), expect.closeTo(3, 0)],
    [at('two.mp4'), expect.closeTo(5, 0)],
    [at('three-2.mp4'), expect.closeTo(7, 0)],
  ])
})

// The first file has no path, so the files before `three.mkv` must be found on the disk.
// `another.mkv` is written about 2.5 seconds after `t0Ms` and still doesn't belong, as a gap parts
// it from the others. The copy `two.mp4` is left out too.
test('files that OBS had closed before Kestova listened belong to the recording too', async () => {
  writeFileSync(at('another.mkv'), 'video')
  await wait(2500)
  const t0Ms = Date.now() - 5000
  for (const name of ['one.mkv', 'two.mkv', 'three.mkv', 'two.mp4']) {
    writeFileSync(at(name), 'video')
    await wait(100)
  }
  // Without ffmpeg the import fails before it converts anything, so the segments keep the paths
  // under which they were found.
  open({ ffmpegPath: () => undefined }) // they are only found
  const [splitMs, endedMs] = [Date.now(), Date.now() + 1000]
  await importer.recordingFinished({
    sessionClientId: 'one',
    streamStartedMs: t0Ms,
    streamEndedMs: endedMs,
    files: [
      { path: null, t0Ms, endedMs: splitMs },
      { path: at('three.mkv'), t0Ms: splitMs, endedMs },
    ],
    startedByKestova: false,
    interrupted: false,
  })
  expect(index.get('vod-one')?.segments.map(({ path }) => path)).toEqual(['one.mkv', 'two.mkv', 'three.mkv'].map(at))
})

test('a full disk leaves a recording as OBS wrote it', async () => {
  // One refusal is for the first import and one for the replay.
  vi.mocked(hasRoomFor).mockReturnValueOnce(false).mockReturnValueOnce(false)
  await finished(makeClip(at('stream.mkv')))
  // The mocked upload never marks the moments as uploaded, so the replay takes up this record
  // although it is ready. Having been ready before, it causes no second notice.
  await importer.replayUnfinished() // at the next start
  expect(index.list()).toMatchObject([{ state: 'ready', segments: [{ path: at('stream.mkv'), container: 'mkv' }] }])
  expect(notify).toHaveBeenCalledOnce()
})

test('recordings whose picture or sound no MP4 can have stay as OBS wrote them', async () => {
  const film = makeClip(at('film.mkv'))
  // The first two keep the picture and change the sound, the third changes the picture. Each must
  // still be measured, though it isn't converted.
  const files = ['-c:v copy -c:a flac', '-c:v copy -c:a pcm_s24le', '-c:v ffv1'].map((codecs, place) => {
    execFileSync(ffmpegPath, ['-v', 'error', '-i', film, ...codecs.split(' '), at(`${place}.mkv`)])
    return at(`${place}.mkv`)
  })
  await Promise.all(files.map((file, place) => finished(file, 10 * place)))
  const segments = files.map((path) => ({ path, container: 'mkv', durationSec: expect.closeTo(2, 1) }))
  expect(index.get('vod-one')).toMatchObject({ state: 'ready', segments })
})

test('an unreadable file fails its import and keeps the file; a retry takes it up again', async () => {
  await finished(at('missing.mkv'))
  expect(index.get('vod-one')).toMatchObject({ state: 'failed', error: `${at('missing.mkv')} is missing` })
  makeClip(at('missing.mkv'))
  // The new index has to read the failed record from the folder. The replay takes it up because it
  // has a segment and isn't ready.
  open() // after a new start of the program
  await importer.replayUnfinished()
  expect(index.get('vod-one')).toMatchObject({ state: 'ready', segments: [{ path: at('missing.mp4') }] })
  expect(index.get('vod-one')).not.toHaveProperty('error')
})

// One missing file among several doesn't fail the import: its segment keeps the old path, and the
// other is converted.
test('what is left of a recording is made ready without a file that is gone', async () => {
  await Promise.all([finished(at('gone.mkv')), finished(makeClip(at('left.mkv')), 2)])
  expect(index.get('vod-one')).toMatchObject({
    state: 'ready',
    segments: [{ path: at('gone.mkv') }, { path: at('left.mp4') }],
  })
  notify.mockReset()
  // Another program held the file that was converted.
  writeFileSync(at('left.mkv'), 'video')
  // `originalPath` marks a source that is still to be deleted. The replay has to remove it without
  // announcing the recording again.
  await importer.update('vod-one', ({ segments }) => ({
    segments: segments.map((each) => (each.path === at('left.mp4') ? { ...each, originalPath: at('left.mkv') } : each)),
  }))
  await importer.replayUnfinished()
  expect(existsSync(at('left.mkv'))).toBe(false)
  expect(notify).not.toHaveBeenCalled()
})

test('a service that does not answer holds up neither the next recording nor a deletion', async () => {
  upload.mockReturnValueOnce(new Promise(() => {}))
  // Not awaited, because the promise settles only after the upload, which never ends here.
  void finished(makeClip(at('first.mp4')))
  await vi.waitFor(() => expect(upload).toHaveBeenCalled())
  await importer.cancel('vod-one')
  void importer.importRecording(makeClip(at('second.mp4')), { sessionClientId: 'two' })
  await vi.waitFor(() => expect(notify).toHaveBeenCalledTimes(2)) // that each is ready
  expect(index.get('vod-two')?.state).toBe('ready')
})

test('a recording that is deleted meanwhile leaves no files behind', async () => {
  const done = finished(makeClip(at('gone.mkv')))
  // Cancelling has to hit an import that is under way, not one that hasn't been queued yet.
  await vi.waitFor(() => expect(importer.isImporting('vod-one')).toBe(true))
  await importer.cancel('vod-one')
  await index.remove('vod-one')
  // The import still settles after it was cancelled. Only then is it certain that no MP4 file or
  // notice can follow.
  await done
  expect(readdirSync(folder).filter((name) => name.endsWith('.mp4'))).toEqual([])
  expect(notify).not.toHaveBeenCalled()
})
