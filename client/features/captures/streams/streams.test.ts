/*
 * Runs the whole library page against a fake bridge and checks what the player is told about cuts,
 * exports, live streams and the search for laughter. Most answers of the bridge are given per
 * test, and some are held back so that the state in between can be examined. Results are read from
 * the shared list of toasts and from the parts that the page returns.
 */
import { flushPromises } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import type { ClipExportTarget, HandoffTarget } from '../../../../shared/bridge/exports.ts'
import type { VodSummary } from '../../../../shared/records/library.ts'
import type { VodRecord } from '../../../../shared/records/vod.ts'
import { clipWith } from '../test-items.ts'
import { openPage, stored, toasts } from '../test-page.ts'

const recording = clipWith({ id: 'stream', sourceId: 'vod' })
/**
 * Three sections of five seconds each: 0 to 5, 10 to 15 and 20 to 25.
 */
const sections = [0, 10, 20].map((startSec, index) => ({ index, startSec, endSec: startSec + 5 }))

// The library and the toasts are shared by all tests of the module, so what one test leaves behind
// must not reach the next.
beforeEach(() => {
  stored.clips = [recording]
  toasts.length = 0
})

test.each([
  [[], 'Saved 3 clips to your library.'],
  [[10], 'Saved 2 of 3 clips. The rest could not be cut.'],
  [[0, 10, 20], 'Couldn’t trim this clip'],
])('sections are cut one after another; if those at %j fail: %s', async (refused, told) => {
  const steps: unknown[] = []
  const { page } = await openPage({
    media: {
      async trimClip(_id: string, startSec: number) {
        // Notes how many cuts are done when each one begins. The expected 0, 1, 2 shows that they
        // don't overlap, and that a refused cut also counts as done.
        steps.push(page.edits.lock.value?.progress?.done)
        if (refused.includes(startSec)) throw new Error('refused')
        return { ok: true, savedCopy: true, clipId: `cut-${startSec}` }
      },
    },
  })
  await page.saveSections({ item: recording, sections, joined: false })
  // The lock must be gone in all three cases, even if every cut was refused.
  expect([steps, toasts, page.edits.isLocked.value]).toEqual([[0, 1, 2], [told], false])
})

test('saving continues after the player has left the page, and is shown again when they return', async () => {
  // Holds the unfinished cuts, so that the test decides when each one ends.
  const waiting: ((cut: object) => void)[] = []
  const media = { trimClip: () => new Promise((resolve) => waiting.push(resolve)) }
  const left = await openPage({ media })
  const saving = left.page.saveSections({ item: recording, sections: sections.slice(1), joined: false })
  // The player leaves while the first of two cuts is still waiting.
  left.shown.unmount()
  const { page } = await openPage({ media })
  // The second page sees the lock of a job that the first one began, so this state has to outlive
  // a page.
  expect(page.edits.lock.value).toMatchObject({ itemId: 'stream', progress: { done: 0, total: 2 } })
  for (const clipId of ['one', 'two']) {
    // Only one cut waits at a time. The next one is requested after this one has ended, which is
    // why the promises are flushed before the loop goes on.
    waiting.pop()?.({ ok: true, savedCopy: true, clipId })
    await flushPromises()
  }
  await saving
  expect([toasts, page.edits.isLocked.value]).toEqual([['Saved 2 clips to your library.'], false])
})

test('joined sections are opened as one clip', async () => {
  const { page } = await openPage({
    media: {
      async trimClipSections() {
        // The joined clip enters the library only during the call, so it can't have been in the
        // list that the page loaded at first.
        stored.clips = [recording, clipWith({ id: 'joined' })]
        return { ok: true, savedCopy: true, clipId: 'joined' }
      },
    },
  })
  // With the recording open, the last check shows that the joined clip has taken its place in the
  // viewer.
  page.viewer.open(recording)
  await page.saveSections({ item: recording, sections, joined: true })
  expect([toasts, page.viewer.item.value?.id]).toEqual([['Saved the clips joined into one.'], 'joined'])
})

test.each([
  [{ ok: false, reason: 'cancelled' }, []],
  [{ ok: false, reason: 'no-space' }, ['Not enough free space in that folder for this export.']],
  [
    { ok: true, subclips: 1, skipped: 2 },
    ['Session exported — 1 clip ready for your editor.', '2 clips could not be cut and were left out.'],
  ],
])('a session export with the answer %j', async (answer, told) => {
  const { page, bridge, tell } = await openPage()
  const waiting: ((answer: object) => void)[] = []
  // The export stays open until `waiting[0]` is called, which leaves time to report progress and
  // to ask for a second export.
  const session = vi.fn<() => Promise<object>>(() => new Promise((resolve) => waiting.push(resolve)))
  Object.assign(bridge.export, { session })
  const exporting = page.exports.exportSession(recording)
  // Progress of another clip must be ignored. If it were not, 5 of 9 could get into the state of
  // this export.
  tell('onProgress', { clipId: 'another', done: 5, total: 9 })
  tell('onProgress', { clipId: 'stream', done: 0, total: 3 })
  tell('onProgress', { clipId: 'stream', done: 1, total: 3 })
  // Asked again while the first export runs. The bridge must still have been called only once.
  await page.exports.exportSession(recording)
  expect([page.exports.progress.value, session.mock.calls.length]).toEqual([{ done: 1, total: 3 }, 1])
  waiting[0]?.(answer)
  await exporting
  // The start is announced once, although two progress messages and a second request came in.
  expect(toasts).toEqual(['Exporting 3 clips for editing…', ...told])
  expect(page.exports.progress.value).toBeUndefined()
})

// The first two rows expect the plain text although the answer says `launched: true`. For markers,
// and with `launch: false`, no editor is mentioned.
test.each<[HandoffTarget, { launch?: boolean }, boolean, string]>([
  ['markers', {}, true, 'a.xml is next to the recording.'],
  ['premiere', { launch: false }, true, 'a.xml is next to the recording.'],
  ['resolve', {}, true, 'DaVinci Resolve is opening. If the timeline did not load, drag a.xml into your project.'],
  [
    'premiere',
    {},
    false,
    'Premiere Pro was not found on this PC. a.xml is next to the recording — drag it into Premiere Pro.',
  ],
])('a timeline for %s with %j, editor started: %s', async (target, how, launched, told) => {
  const { page, bridge } = await openPage()
  Object.assign(bridge.export, { handoff: async () => ({ ok: true, fileName: 'a.xml', launched, moments: 3 }) })
  await page.exports.handOff(recording, { clipId: 'stream', target, moments: 'all', ...how })
  expect(toasts).toEqual([told])
})

// Each reason for a failure has its own text, and a success names the folder from the answer.
test.each<[ClipExportTarget, object, string]>([
  ['capcut', { ok: false, reason: 'no-moments' }, 'No moments matched that choice, so there was nothing to cut.'],
  ['capcut', { ok: false, reason: 'no-files' }, "Couldn't cut clips from this recording."],
  [
    'capcut',
    { ok: true, folderName: 'Cuts', clips: 2, skipped: 0, launched: true },
    'CapCut is opening. Your clips are in Cuts, next to the recording — drag them into a project.',
  ],
])('clips for %s with the answer %j', async (target, answer, told) => {
  const { page, bridge } = await openPage()
  Object.assign(bridge.export, { clips: async () => answer })
  await page.exports.exportClips(recording, { clipId: 'stream', target, moments: 'all' })
  expect(toasts).toEqual([told])
})

test('a stream that is being recorded is shown until its first file is', async () => {
  // A record without segments stands for a stream whose first file is not finished.
  const vod = {
    id: 'vod-one',
    sessionClientId: 'one',
    state: 'recording',
    streamStartedMs: 5,
    segments: [],
    moments: [],
  }
  const { page, tell } = await openPage()
  const { state, live } = page.streams
  tell('onStatusChanged', { state: 'connected', streaming: true, recording: true, sessionClientId: 'one' })
  // The status alone is enough to show the stream. Its start time stays unknown until the record
  // is there.
  expect(live.value).toEqual({ startedMs: undefined })
  Object.assign(state, { vods: [vod] })
  expect(live.value).toEqual({ startedMs: 5 })
  // An empty object will do as a segment, because only the length of the list is looked at.
  Object.assign(state, { vods: [{ ...vod, segments: [{}] }] })
  await flushPromises()
  expect(live.value).toBeUndefined()
})

test('the question where to search for laughter is asked once', async () => {
  const { page, bridge } = await openPage()
  let mode: string | null = null
  const found: string[] = []
  Object.assign(bridge.vod ?? {}, {
    socialScanMode: async () => mode,
    setSettings: async (patch: { socialScanMode: string }) => void (mode = patch.socialScanMode),
    // Writes down the mode at the time of the search. `cloud vod-one` therefore proves that the
    // choice was stored before the search began.
    findSocialMoments: async (id: string) => void found.push(`${mode} ${id}`),
  })
  page.streams.state.vods = [{ id: 'vod-one', sessionClientId: 'one' } as VodRecord]
  const stream = clipWith({ id: 'stream', vod: { sessionClientId: 'one' } as VodSummary })
  await page.socialSearch.search(stream)
  expect([page.socialSearch.isAsking.value, found]).toEqual([true, []])
  await page.socialSearch.choose('cloud')
  // `choose` leaves the question open, so the test closes it as the caller has to.
  page.socialSearch.isAsking.value = false
  await page.socialSearch.search(stream)
  // The first entry comes from `choose`, which makes up for the search that was held back. The
  // second comes from the repeated search, which no longer asks.
  expect([page.socialSearch.isAsking.value, found]).toEqual([false, ['cloud vod-one', 'cloud vod-one']])
})
