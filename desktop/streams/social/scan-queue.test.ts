/*
 * Drives the scan queue with a real recording index in a temporary folder and mocks for the scan,
 * the laughter check and the model download. The queue reads `mode` and `isStreaming` through
 * functions, so a test changes its surroundings by assigning to them midway. Work goes on in the
 * background after each call; `settled` waits until the index shows the expected scan state. Each
 * test starts with two ready recordings, a new queue and reset mocks.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { SocialScanMode } from '../../../shared/bridge/vod.ts'
import type { SocialMoment, SocialScan } from '../../../shared/records/vod.ts'
import { newTempFolder } from '../../files/test/temp-folder.ts'
import { sampleVod } from '../vods/test/sample-vod.ts'
import { VOD_SETTINGS } from '../vods/test/vod-settings.ts'
import { createVodIndex, type VodIndex } from '../vods/vod-index.ts'
import { Postponed, streamStarted } from './hearing.ts'
import type { RecordingScan } from './recording-scan.ts'
import { createSocialScanQueue, type SocialScanQueue } from './scan-queue.ts'
import type { SocialClassifier } from './social-classifier.ts'

const laugh: SocialMoment = {
  id: 'social-laughter-1',
  offsetMs: 1000,
  durationMs: 2000,
  category: 'laughter',
  score: 1,
}
const found = { moments: [laugh], laughterChecked: true, segments: ['stream.mp4'] }

let userData: string
let index: VodIndex
let queue: SocialScanQueue
let mode: SocialScanMode | undefined
let isStreaming: boolean
const findMoments = vi.fn<RecordingScan['findMoments']>()
const checkLaughter = vi.fn<RecordingScan['checkLaughter']>()
const ensureModels = vi.fn<SocialClassifier['ensureModels']>()

const scanOf = (id: string) => index.get(id)?.socialScan
const settled = (id: string, scan: SocialScan | undefined) => vi.waitFor(() => expect(scanOf(id)).toEqual(scan))
const done: SocialScan = { state: 'done', laughterChecked: true, segments: ['stream.mp4'] }

beforeEach(async () => {
  userData = newTempFolder('scans')
  index = createVodIndex({ userData })
  for (const id of ['vod-one', 'vod-two'])
    await index.upsert(id, () => ({
      ...sampleVod({ id, sessionClientId: id.slice(4) }),
      segments: [{ path: 'stream.mp4', t0Ms: 0, endedMs: null, container: 'mp4', sizeBytes: 1 }],
    }))
  mode = 'local'
  isStreaming = false
  findMoments.mockReset().mockResolvedValue(found)
  // Undefined means that the check could not be made, so a test that wants a checked result has to
  // say so.
  checkLaughter.mockReset().mockResolvedValue(undefined)
  ensureModels.mockReset()
  queue = createSocialScanQueue({
    index,
    update: index.update,
    showProgress: index.showProgress,
    settings: () => ({ ...VOD_SETTINGS, ...(mode && { socialScanMode: mode }) }),
    isStreaming: () => isStreaming,
    classifier: { isOffered: () => true, ensureModels, release() {}, stop() {} },
    recordings: { findMoments, checkLaughter, forget() {} },
  })
})

test('a new recording is scanned once, unless the service would have to do it', async () => {
  mode = 'cloud'
  // Ignored in cloud mode: the service listens only to what is asked for with `scan`, as happens
  // further down.
  queue.noteReady('vod-one')
  mode = 'local'
  queue.noteReady('vod-two')
  await settled('vod-two', done)
  expect(index.get('vod-two')).toMatchObject({ socialMoments: [laugh], socialUploaded: false })
  // This recording is done and its only segment is listed, so it isn't scanned again, and
  // `findMoments` has one call for it below.
  queue.noteReady('vod-two')
  mode = 'cloud'
  queue.scan('vod-one')
  await settled('vod-one', done)
  expect(findMoments.mock.calls.map(([{ id }, where]) => [id, where])).toEqual([
    ['vod-two', 'local'],
    ['vod-one', 'cloud'],
  ])
})

test('a scan gives way to a stream, and begins anew after it, before all others', async () => {
  findMoments.mockImplementationOnce(async () => {
    // Set before the throw, so that the queue finds the stream running when it looks for its next
    // task.
    isStreaming = true
    throw streamStarted()
  })
  queue.scan('vod-one')
  queue.scan('vod-two')
  await settled('vod-one', { state: 'queued' })
  // The stream still runs, so this kick must not start anything.
  queue.kick()
  expect(findMoments).toHaveBeenCalledOnce()
  isStreaming = false
  queue.kick()
  await settled('vod-two', done)
  // `vod-one` goes back to the front of the line, hence its second attempt comes before the first
  // one of `vod-two`.
  expect(findMoments.mock.calls.map(([{ id }]) => id)).toEqual(['vod-one', 'vod-one', 'vod-two'])
})

test('a scan waits for the classifier, and its moments for the laughter model', async () => {
  findMoments.mockRejectedValueOnce(new Postponed('the classifier could not be loaded', 'models'))
  findMoments.mockResolvedValueOnce({ ...found, laughterChecked: false })
  queue.scan('vod-one')
  await vi.waitFor(() => expect(findMoments).toHaveBeenCalledOnce())
  await settled('vod-one', { state: 'queued' })
  // The mocked download does nothing by itself; the test takes the callback from the first call
  // and reports the stages by hand.
  const [[onStage = () => {}] = []] = ensureModels.mock.calls
  // The first stage lets the scan run again. It ends with unchecked moments, and the queue, now
  // idle, tries the laughter check at once.
  onStage()
  await settled('vod-one', { ...done, laughterChecked: false })
  // The check gave undefined, and the queue must not repeat it in a loop; it waits for the next
  // stage.
  await vi.waitFor(() => expect(checkLaughter).toHaveBeenCalledOnce())
  // An empty list is a finished check that threw out the laugh, unlike undefined before.
  checkLaughter.mockResolvedValue([])
  onStage()
  await settled('vod-one', done)
  expect(index.get('vod-one')?.socialMoments).toEqual([])
})

test('without the classifier, a scan that the player asked for fails, and the others wait', async () => {
  findMoments.mockRejectedValue(new Postponed('the classifier could not be loaded', 'models'))
  // Reports the failure only after `ensureModels` has returned, as a real download would.
  ensureModels.mockImplementation((_onStage, onFailure) => queueMicrotask(() => onFailure(new Error('offline'))))
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  queue.noteReady('vod-one')
  queue.scan('vod-two')
  await settled('vod-two', { state: 'failed', error: 'offline' })
  expect(scanOf('vod-one')).toEqual({ state: 'queued' })
  // Clears the calls but keeps the implementation, so the count below is of the retry alone.
  ensureModels.mockClear()
  // As long as `NEXT_DOWNLOAD_MS`, after which the queue tries the download again for the
  // recording that still waits.
  await vi.advanceTimersByTimeAsync(10 * 60_000)
  expect(ensureModels).toHaveBeenCalledOnce()
  vi.useRealTimers()
})

test('how far a scan has got is shown, but not written each time', async () => {
  // Only the clock is faked, because the queue spaces its progress reports by `Date.now()`.
  vi.useFakeTimers({ toFake: ['Date'] })
  findMoments.mockImplementationOnce((_vod, _where, _signal, onProgress) => {
    onProgress(0)
    // Never settles, so the scan stays under way while the test reports progress for it.
    return new Promise(() => {})
  })
  queue.scan('vod-one')
  await settled('vod-one', { state: 'scanning', progress: 0 })
  await index.noteFound(() => ({})) // it waits for the scan's own write
  // More than the 2000 ms that must lie between two reports, else the 0.6 would be dropped.
  vi.advanceTimersByTime(3000)
  findMoments.mock.lastCall?.[3](0.6)
  // Another change to the same recording is written meanwhile, and must neither lose the shown
  // progress nor save it.
  await index.update('vod-one', { pins: [{ id: 'pin', offsetSec: 1 }] })
  expect(index.list()[0]?.socialScan).toEqual({ state: 'scanning', progress: 0.6 })
  // A second index on the same folder reads what is on disk: still the 0 of the first report.
  expect(createVodIndex({ userData }).get('vod-one')?.socialScan).toEqual({ state: 'scanning', progress: 0 })
  await index.update('vod-one', { socialScan: done })
  expect(scanOf('vod-one')).toEqual(done)
  vi.useRealTimers()
})

test('a failure is kept in short, and the next recording has its turn', async () => {
  // 400 characters, of which the queue keeps the first 300, or 150 times "no".
  findMoments.mockRejectedValueOnce(new Error('no'.repeat(200)))
  queue.scan('vod-one')
  queue.scan('vod-two')
  await settled('vod-two', done)
  expect(scanOf('vod-one')).toEqual({ state: 'failed', error: 'no'.repeat(150) })
})

// On this machine the scan starts over. For the service it is dropped, as the new queue knows of
// nobody who asked for it.
test.each<[SocialScanMode, SocialScan | undefined]>([
  ['local', done],
  ['cloud', undefined],
])('a scan that the last run left undone, in mode %s', async (chosen, scan) => {
  await index.update('vod-one', { socialScan: { state: 'scanning', progress: 0.5 } })
  mode = chosen
  queue.resume()
  await vi.waitFor(() => expect(scanOf('vod-one')).toEqual(scan))
})

test('a recording is let go before it is deleted', async () => {
  // Ends only when it is aborted, so `forget` can't return unless it passes on the signal.
  findMoments.mockImplementationOnce(
    (_vod, _where, signal) =>
      new Promise((_resolve, reject) => signal.addEventListener('abort', () => reject(new Error('cancelled')))),
  )
  queue.scan('vod-one')
  await vi.waitFor(() => expect(findMoments).toHaveBeenCalledOnce())
  expect(queue.isScanning('vod-one')).toBe(true)
  await queue.forget('vod-one')
  // The state is gone as well, not left at "queued" for the next `resume` to take up.
  expect([queue.isScanning('vod-one'), scanOf('vod-one')]).toEqual([false, undefined])
})
