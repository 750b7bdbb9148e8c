/*
 * Runs single uploads and the store's queue against a faked service, a faked storage and faked
 * timers. Each test starts with a new store and a stubbed request object, and without the means to
 * make a digest. The faked service counts requests by route, which shows how often a commit was
 * tried and whether a staged upload was dropped.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { forgetUser } from '../../../core/session/teardown.ts'
import { toastBus } from '../../../core/toast/toast-bus.ts'
import { fakeBridge, fakeService } from '../../../test/fakes.ts'
import { useContentUploadStore } from './content-upload.ts'
import { uploadFileToCloud } from './send-file.ts'

const PRESIGN = 'POST /api/cloud-clips/presign'
const COMMIT = 'POST /api/cloud-clips/commit'
const DROP = 'DELETE /api/posts/clip/staged/u1'
const announced = { uploadId: 'u1', uploadUrl: 'https://storage.test/u1', contentType: 'image/png' }

const fileWith = (name: string, type = '') => new File(['bytes'], name, { type })
/**
 * Long enough for the pauses of 1100 ms between commits and between files.
 */
const settle = () => vi.advanceTimersByTimeAsync(20_000)

/** The storage, which takes every file. */
class Storage extends EventTarget {
  upload = new EventTarget()
  status = 200
  statusText = ''
  response = null
  open() {}
  setRequestHeader() {}
  getAllResponseHeaders = () => ''
  abort = () => this.dispatchEvent(new Event('abort'))
  /**
   * The load event comes 100 ms later on the faked clock, so a transfer ends only once a test
   * advances the timers.
   */
  send = () => void setTimeout(() => this.dispatchEvent(new Event('load')), 100)
}

beforeEach(() => {
  setActivePinia(createPinia())
  vi.useFakeTimers()
  vi.stubGlobal('XMLHttpRequest', Storage)
  vi.stubGlobal('crypto', { randomUUID: () => 'id' }) // as on a page without encryption: files go without a digest
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

test.each([
  [PRESIGN, 400, { status: 'unsupported' }],
  [PRESIGN, 507, { status: 'no-room' }],
  [PRESIGN, 409, { status: 'busy' }],
  [COMMIT, 409, { status: 'failed', phase: 'commit' }],
  [COMMIT, 413, { status: 'too-large' }],
  [COMMIT, 429, { status: 'busy' }],
])('%s refused with %i ends the upload as %o', async (route, status, expected) => {
  // The tested route comes last, so its status replaces the good answer given for the same key.
  const service = fakeService({ [PRESIGN]: announced, [COMMIT]: {}, [DROP]: 204, [route]: status })
  const upload = uploadFileToCloud(fileWith('shot.png'))
  await settle()
  expect(await upload).toEqual(expected)
  // A 429 is met three times: at the first commit and at both retries.
  expect(service.count(COMMIT)).toBe(route === PRESIGN ? 0 : status === 429 ? 3 : 1)
  // A refused announcement has staged nothing, so there is nothing to drop.
  expect(service.count(DROP), 'nothing is left behind').toBe(route === PRESIGN ? 0 : 1)
})

test('a file that lies on no disk goes up from the page, in the desktop window too', async () => {
  fakeBridge({
    media: { onUploadProgress: () => () => {}, uploadPickedFileToCloud: async () => ({ message: 'no path' }) },
  })
  fakeService({ [PRESIGN]: { alreadyInLibrary: 'c1' } })
  expect(await uploadFileToCloud(fileWith('shot.png'))).toEqual({ status: 'already-in-library', cloudClipId: 'c1' })
})

test('files go up one after another, and what arrived is told once', async () => {
  const said: unknown[] = []
  const { off } = toastBus.add.on(({ detail }) => void said.push(detail))
  let number = 0
  const service = fakeService({
    [PRESIGN]: announced,
    [COMMIT]: () => ({
      cloudClipId: `c${++number}`,
      clipUrl: 'https://files/c.png',
      createdAt: '2026-05-02',
      mediaKind: 'IMAGE',
    }),
  })
  const uploads = useContentUploadStore()
  // "notes" has neither a known type nor an ending, so it fails without a request.
  uploads.add([fileWith('a.png'), fileWith('notes'), fileWith('b.jpg'), fileWith('c.png')])
  // Adding starts the first upload at once, so a.png is already running when it is removed.
  uploads.remove(uploads.items[0]?.key ?? -1) // while it is on its way
  await settle()
  off()
  expect(uploads.items.map(({ name, state }) => [name, state.status])).toEqual([
    ['notes', 'failed'],
    ['b.jpg', 'done'],
    ['c.png', 'done'],
  ])
  // Only b.jpg and c.png are committed, as c1 and c2, and the two together raise landed by one.
  expect([service.count(COMMIT), uploads.landed, [...uploads.fresh]]).toEqual([2, 1, ['c1', 'c2']])
  expect(said).toHaveLength(1)

  uploads.add([fileWith('d.png')])
  // Comes before the timers move, so d.png is still under way; landed keeps the 1 of the first
  // batch.
  forgetUser()
  await settle()
  expect([uploads.items, uploads.fresh.size, uploads.landed], 'a sign-out ends it all').toEqual([[], 0, 1])
})
