/*
 * Checks how recordings found in a folder are matched to streams, offered to the player, imported
 * or dismissed. The files, the index and the check for open files are real; only the importer is a
 * mock, so its calls show what would have been imported. Tests change the shared variables below
 * and shift the date, as a scan leaves alone whatever was modified in the last two minutes.
 */
import { appendFileSync, closeSync, mkdirSync, openSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { newTempFolder } from '../../files/test/temp-folder.ts'
import { makeClip } from '../../media/test/clips.ts'
import { createFoundRecordings, streamOf, type StreamSpan } from './found-recordings.ts'
import type { RecordingImport } from './recording-import.ts'
import { sampleVod } from './test/sample-vod.ts'
import { createVodIndex, type VodIndex, vodIdOf } from './vod-index.ts'

const MINUTE_MS = 60_000

test.each([
  ['a minute before a stream', -21, -1, 'short'],
  ['three minutes before any', -23, -3, undefined],
  ['in two, mostly in the later one', 5, 40, 'long'],
  ['long ago, and copied during one', 5, -60, undefined],
  ['after one whose end was not seen', 30, 40, undefined],
])('a file recorded %s', (_, fromMin, untilMin, wanted) => {
  // With two minutes of slack, the first stream spans minutes -2 to 12 and the second 13 to 27. A
  // file from -21 to -1 overlaps the first by 1, while one ending at -3 misses it by 1. A file
  // from 5 to 40 shares 7 minutes with the first and 14 with the second. One from 30 to 40 begins
  // 3 minutes too late.
  const streams: StreamSpan[] = [
    { sessionClientId: 'short', startedMs: 0, endedMs: 10 * MINUTE_MS, seenMs: 0 },
    { sessionClientId: 'long', startedMs: 15 * MINUTE_MS, endedMs: null, seenMs: 25 * MINUTE_MS },
  ]
  // In the case of the copied file the creation is later than the change, so the earlier of the
  // two counts as its start.
  const file = { path: '', sizeBytes: 1, createdMs: fromMin * MINUTE_MS, modifiedMs: untilMin * MINUTE_MS }
  expect(streamOf(file, streams)?.sessionClientId).toBe(wanted)
})

let folder: string
let index: VodIndex
let streams: StreamSpan[]
let openStream: string | undefined
const importRecording = vi.fn<RecordingImport['importRecording']>(async () => undefined)

const at = (name: string) => join(folder, name)
/**
 * Folder, streams and open stream are read through functions, so a test can change them after this
 * call. The index is the one of the moment, and a second call on it stands for a restart.
 */
const open = () =>
  createFoundRecordings({
    index,
    importer: { importRecording },
    folder: () => folder,
    isOpen: (id) => id === openStream,
    journaled: () => streams,
  })
/**
 * Only `Date` is replaced, so real waits still work. The new time is counted from the performance
 * clock, which is not faked, so repeated calls do not add up.
 */
const minutesLater = (minutes: number) =>
  vi.useFakeTimers({ toFake: ['Date'], now: performance.timeOrigin + performance.now() + minutes * MINUTE_MS })

// A new folder and index each time, as the index remembers scans, offers and dismissals.
beforeEach(() => {
  folder = newTempFolder('found')
  index = createVodIndex({ userData: newTempFolder('found-index') })
  streams = []
  openStream = undefined
  importRecording.mockClear()
})
afterEach(() => void vi.useRealTimers())

test('a recording goes to its stream, at the time at which it was made', async () => {
  const createdMs = Date.now()
  streams = [
    { sessionClientId: 'one', startedMs: createdMs - 30 * MINUTE_MS, endedMs: createdMs + MINUTE_MS, seenMs: 0 },
  ]
  writeFileSync(at('part two.mkv'), 'video')
  // Makes the last change later than the creation. With equal times the start of the stream would
  // be used instead, half an hour too early.
  await wait(20)
  appendFileSync(at('part two.mkv'), 'and more')
  minutesLater(5)
  // What went to a stream is not offered as well.
  expect(await open().scan()).toEqual([])
  const [[path, times] = []] = importRecording.mock.calls
  expect([path, times?.sessionClientId, times?.stream]).toEqual([at('part two.mkv'), 'one', streams[0]])
  expect(Math.abs((times?.startedMs ?? 0) - createdMs)).toBeLessThan(1000)
})

test('a recording that was renamed before it could be read goes to its stream all the same', async () => {
  const startedMs = Date.now() - 1000
  streams = [{ sessionClientId: 'one', startedMs, endedMs: startedMs + 2000, seenMs: 0 }]
  // Noted under a name that no file has, without an end and with a size of 0. Such a segment does
  // not count as a recording, so the stream still lacks one.
  const told = { path: at('stream.mkv'), t0Ms: startedMs, endedMs: null, container: 'mkv', sizeBytes: 0 } as const
  await index.upsert(vodIdOf('one'), () => sampleVod({ id: vodIdOf('one'), sessionClientId: 'one', segments: [told] }))
  writeFileSync(at('my best stream.mkv'), 'video')
  minutesLater(5)
  expect(await open().scan()).toEqual([])
  expect(importRecording.mock.calls).toMatchObject([[at('my best stream.mkv'), { sessionClientId: 'one' }]])
})

test('a stream that is live waits for its own recording', async () => {
  writeFileSync(at('before.mkv'), 'video')
  minutesLater(5)
  // The date already stands five minutes ahead, so this stream starts about one minute after the
  // file was written, which is within the slack.
  streams = [{ sessionClientId: 'one', startedMs: Date.now() - 4 * MINUTE_MS, endedMs: null, seenMs: 0 }]
  openStream = 'one'
  // The file is neither imported nor offered, but the scan mark stays before it, so a later scan
  // meets it again.
  expect(await open().scan()).toEqual([])
  expect(importRecording).not.toHaveBeenCalled()

  streams = [] // its recording has come
  expect(await open().scan()).toMatchObject([{ path: at('before.mkv') }])
})

test('the earlier files of a recording that still goes on are not offered', async () => {
  writeFileSync(at('another.mkv'), 'video')
  // Sets this file clearly apart from the parts below, which follow each other closely.
  await wait(2500)
  for (const name of ['part 1.mkv', 'part 2.mkv']) {
    writeFileSync(at(name), 'video')
    await wait(100)
  }
  // The open handle marks the third part as still being written, although its last change will
  // look five minutes old.
  const recorder = openSync(at('part 3.mkv'), 'a')
  appendFileSync(recorder, 'video')
  minutesLater(5)
  expect(await open().scan()).toMatchObject([{ path: at('another.mkv') }])
  closeSync(recorder)
  // Now the two earlier parts and the third one are offered too, beside the separate file.
  expect(await open().scan()).toHaveLength(4)
})

test('what the program has copied into another container is found once', async () => {
  // The index knows only this file. The clip made later as `imported.mp4` must be recognised as a
  // copy of it.
  const converted = {
    path: makeClip(at('imported-2.mp4')),
    t0Ms: 0,
    endedMs: 1,
    container: 'mp4',
    sizeBytes: 1,
  } as const
  await index.upsert('vod-one', () => sampleVod({ segments: [converted] }))
  // The order matters: a file is compared with those created before it, so `new.mp4` is the copy
  // and `new.mkv` the one to offer.
  for (const name of ['imported.mp4', 'new.mkv', 'new.mp4']) makeClip(at(name))
  minutesLater(5)
  expect(await open().scan()).toMatchObject([{ path: at('new.mkv') }])
})

test('other files are offered until the player has chosen, and never while they are written', async () => {
  for (const name of ['mine.mp4', 'unwanted.flv', 'notes.txt', 'paused.mkv']) writeFileSync(at(name), 'video')
  mkdirSync(at('mine clips (2)'))
  // A video in a subfolder like this one must not be offered.
  writeFileSync(at('mine clips (2)/exported.mp4'), 'video')
  // What ends just when another recording begins would be its earlier part.
  const earlier = Date.now() / 1000 - 30
  for (const name of ['mine.mp4', 'unwanted.flv']) utimesSync(at(name), earlier, earlier)
  const recorder = openSync(at('paused.mkv'), 'a')
  // Changes 30 seconds old are still within the two quiet minutes.
  expect(await open().scan()).toEqual([])
  minutesLater(5)
  // The file with an open handle is held back although its last change is old enough by now.
  expect(((await open().scan()) ?? []).map(({ path }) => path).toSorted()).toEqual([at('mine.mp4'), at('unwanted.flv')])
  closeSync(recorder)

  // A second instance on the same index still has the offers of the first.
  const found = open()
  await found.dismiss(at('unwanted.flv'))
  expect(((await found.scan()) ?? []).map(({ path }) => path).toSorted()).toEqual([at('mine.mp4'), at('paused.mkv')])
  // A path that was never offered cannot be imported.
  expect(await found.importFound(at('notes.txt'))).toBeUndefined()
  expect(importRecording).not.toHaveBeenCalled()
  // Both requests come at once, but the first takes the file off the list, so the second finds
  // nothing to import.
  await Promise.all([found.importFound(at('mine.mp4')), found.importFound(at('mine.mp4'))])
  expect(importRecording.mock.calls.map(([path]) => path)).toEqual([at('mine.mp4')])
  expect(found.offered().map(({ path }) => path)).toEqual([at('paused.mkv')])
})

test('once the program names another folder, all that was there before is offered', async () => {
  const found = open()
  // This scan moves the mark to about eight minutes ahead of the real time. The file written next
  // would seem old if the mark were not reset for the new folder.
  minutesLater(10)
  await found.scan()
  vi.useRealTimers()
  folder = newTempFolder('found-elsewhere')
  writeFileSync(at('yesterday.mkv'), 'video')
  minutesLater(5)
  expect(found.hasMoved()).toBe(true)
  expect(await found.scan()).toMatchObject([{ path: at('yesterday.mkv') }])
  // The scan has taken over the new folder as the one searched.
  expect(found.hasMoved()).toBe(false)
})

test('an old recording that is copied into the folder is offered, and keeps its time', async () => {
  const found = open()
  await found.scan()
  const untilMs = Date.UTC(2026, 0, 1)
  // The last change lies far back while the creation is new, as after copying. The later of the
  // two decides that the file is new here, and no quiet time is needed.
  utimesSync(makeClip(at('old.mp4')), untilMs / 1000, untilMs / 1000)
  expect(await found.scan()).toMatchObject([{ path: at('old.mp4') }])
  await found.importFound(at('old.mp4'))
  const [[, times] = []] = importRecording.mock.calls
  // The start is the last change minus the length of the clip, about 2 seconds, and not the moment
  // of copying.
  expect(((times?.startedMs ?? 0) - untilMs) / 1000).toBeCloseTo(-2, 1)
})
