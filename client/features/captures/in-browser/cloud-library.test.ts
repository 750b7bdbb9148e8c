/*
 * Tests the cloud library together with the helpers around it: viewer gestures, export file names
 * and sharing on a phone. The library tests run against a fake service that maps request lines to
 * answers, so the exact address of a request is part of what they check. The gesture and file name
 * tests call plain functions with tables of inputs.
 */
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import type { CloudClip } from '../../../domain/cloud/index.ts'
import { fakeService } from '../../../test/fakes.ts'
import { inSetup } from '../../../test/in-setup.ts'
import { exportClipOnPhone, exportFileName } from './export-clip.ts'
import { useCloudLibrary } from './use-cloud-library.ts'
import { createWheelSteps, swipeOf } from './viewer/viewer-gestures.ts'

/**
 * A clip that is ready to show, with the number in its id. Tests override only the facts they are
 * about.
 */
const clipWith = (number: number, facts: Partial<CloudClip> = {}): CloudClip => ({
  cloudClipId: `c${number}`,
  clipUrl: `https://files/c${number}.mp4`,
  createdAt: '2026-05-02',
  sizeBytes: 5,
  origin: 'WEB_UPLOAD',
  status: 'READY',
  mediaKind: 'VIDEO',
  safetyStatus: 'APPROVED',
  pinned: false,
  ...facts,
})
const pageOf = (first: number, count: number, facts?: Partial<CloudClip>) =>
  Array.from({ length: count }, (_, index) => clipWith(first + index, facts))
/**
 * Has to match the library's request exactly, including the order of the parameters.
 */
const CLIPS = (page: number, more = '') =>
  `GET /api/cloud-clips?page=${page}&size=40&render=false&media=VIDEO&sort=newest${more}`

// A new store for each test keeps one test's state out of the next.
beforeEach(() => {
  setActivePinia(createPinia())
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

async function open() {
  const library = inSetup(() => useCloudLibrary(() => 'Kestova cloud'))
  await library.reload()
  const idsOf = () => library.shown.value.map(({ cloudClipId }) => cloudClipId)
  return { library, idsOf }
}

// The first two pages hold only uploads, so choosing 'shared' has to load on to the third. That
// page has 39 clips instead of 40, which marks the end, so a fourth is never requested.
test('pages are loaded until there is a clip from the chosen source', async () => {
  const service = fakeService({
    [CLIPS(0)]: pageOf(0, 40),
    [CLIPS(1)]: pageOf(40, 40),
    [CLIPS(2)]: pageOf(80, 39, { origin: 'SHARE_CONNECT' }),
  })
  const { library, idsOf } = await open()
  library.source.value = 'shared'
  await flushPromises()
  expect([idsOf().length, library.isLooking.value, library.list.state.isComplete]).toEqual([39, false, true])
  expect(service.count(CLIPS(3))).toBe(0)
})

// c2 comes first in both orders because it is pinned. By date, c0 falls behind c1, since its
// capture date in April is older than the creation date of c1 in May. The count of 1 shows that
// sorting made no new request.
test('filters load the list again, while "By date" only sorts the loaded clips', async () => {
  const service = fakeService({
    [CLIPS(0)]: [clipWith(0, { capturedAt: '2026-04-01' }), clipWith(1), clipWith(2, { pinned: true })],
    [CLIPS(0, '&search=boss')]: [clipWith(7)],
  })
  const { library, idsOf } = await open()
  expect(idsOf()).toEqual(['c2', 'c0', 'c1'])
  library.sort.value = 'date'
  await flushPromises()
  expect([idsOf(), service.count(CLIPS(0))]).toEqual([['c2', 'c1', 'c0'], 1])
  // Installed before the search is set, so that the delay before the request runs on the fake
  // clock. The spaces around the word must not reach the service.
  vi.useFakeTimers()
  library.search.value = ' boss '
  await vi.advanceTimersByTimeAsync(300)
  expect(idsOf()).toEqual(['c7'])
})

// The list answers with PROCESSING and the clip's own address with READY, so the new status can
// only come from a separate request for that clip.
test('a clip that the service is still making appears once it is ready', async () => {
  vi.useFakeTimers()
  fakeService({ [CLIPS(0)]: [clipWith(1, { status: 'PROCESSING' })], 'GET /api/cloud-clips/c1': clipWith(1) })
  const { library } = await open()
  await vi.advanceTimersByTimeAsync(3000)
  expect(library.shown.value[0]?.status).toBe('READY')
})

// Negative x closes, even when y is just as large, as in the last row. A vertical distance of 50
// is too short, while 60 is enough.
test.each([
  [-60, 20, 'close'],
  [60, 0, undefined],
  [0, -50, undefined],
  [10, -60, 'next'],
  [0, 60, 'previous'],
  [-60, 60, 'close'],
])('a swipe by %i, %i means %s', (x, y, expected) => {
  expect(swipeOf(x, y)).toBe(expected)
})

test('one turn of the wheel is one step, even if its events continue for a while', () => {
  let now = 0
  const turn = createWheelSteps(() => now)
  // One event of 70 isn't enough, but the second brings the sum to 140 and makes the step. The 200
  // after it belongs to the same turn and is ignored until time has moved on.
  expect([turn(70), turn(70), turn(200)]).toEqual([undefined, 'next', undefined])
  now = 500
  expect(turn(-130)).toBe('previous')
})

// The last title has 61 characters. Cutting it to 60 leaves a hyphen at the end, which is removed
// too, so 59 letters remain.
test.each([
  ['Crème  brûlée_run!', 'https://files/a/b.MOV?token=x.y', 'Creme-brulee-run.mov'],
  ['🔥🔥', 'https://files/clip', 'kestova-clip.mp4'],
  [`${'a'.repeat(59)} b`, 'https://files/a.webm#t=1', `${'a'.repeat(59)}.webm`],
])('"%s" is exported with a matching file name', (title, address, expected) => {
  expect(exportFileName(title, address)).toBe(expected)
})

test('a phone keeps one exported file at a time, and a closed share sheet is not a failure', async () => {
  const removed: string[] = []
  const share = vi.fn<() => Promise<{ completed: boolean }>>(async () => ({ completed: true }))
  const cache = {
    download: async (_: string, name: string) => `/cache/${name}`,
    remove: async (path: string) => void removed.push(path),
  }
  vi.stubGlobal('kestovaPhone', { platform: 'iOS', share, cache })
  const answers = [await exportClipOnPhone('https://files/a.mp4', 'a')]
  // A cancelled sheet rejects with a plain string here, and a real failure with an Error.
  share.mockRejectedValueOnce('Share cancelled')
  answers.push(await exportClipOnPhone('https://files/b.mp4', 'b'))
  share.mockRejectedValueOnce(new Error('no app'))
  answers.push(await exportClipOnPhone('https://files/c.mp4', 'c'))
  // Each export removes the file of the one before it, even if that was cancelled. The third file
  // stays, as nothing was exported after it.
  expect([answers, removed]).toEqual([
    ['shared', 'cancelled', 'failed'],
    ['/cache/a.mp4', '/cache/b.mp4'],
  ])
})
