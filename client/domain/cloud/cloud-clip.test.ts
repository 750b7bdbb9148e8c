/*
 * Checks how a cloud clip becomes a library clip, which clips count as received, rendered,
 * shareable or pullable, and how the API calls answer refusals. The tests of plain functions vary
 * one base clip through `clipWith`; the others put a fake service behind `useCloudClipApi`.
 */
import { expect, test, vi } from 'vitest'
import { fakeService } from '../../test/fakes.ts'
import {
  canPullCloudClip,
  canShareCloudClip,
  cloudClipDate,
  cloudClipToLibraryClip,
  isRenderedCloudClip,
  sharedCloudClipIds,
  useCloudClipApi,
  type CloudClip,
} from './index.ts'

/**
 * The base clip is an own upload, ready, approved and a video, so it may be shared and pulled.
 * Each test overrides just the facts it is about.
 */
const clipWith = (facts: Partial<CloudClip> = {}): CloudClip => ({
  cloudClipId: 'c1',
  clipUrl: 'https://files/c1.mp4',
  createdAt: '2026-05-02',
  sizeBytes: 5,
  origin: 'DESKTOP_UPLOAD',
  status: 'READY',
  mediaKind: 'VIDEO',
  safetyStatus: 'APPROVED',
  pinned: false,
  ...facts,
})
const manifest = (facts: object) => JSON.stringify(facts)

test('the desktop’s own record fills what the service does not know', () => {
  const noted = manifest({
    game: { name: ' Saltmere ' },
    capture: { capturedAt: '2026-05-01', durationSec: 12.5 },
    tracks: { micStreamIndex: 1, micMixGain: 0.5, facecam: {} },
    captions: [1, 2],
  })
  const ugc = { platformExperienceId: '7', name: 'Lantern Tycoon' }
  // A duration of 0 counts as unknown, so the 12.5 seconds of the manifest are taken. The game's
  // name loses its outer spaces.
  expect(cloudClipToLibraryClip(clipWith({ durationSec: 0, manifest: noted, ugc }))).toMatchObject({
    id: 'c1',
    filePath: '',
    game: 'Saltmere',
    durationSec: 12.5,
    capturedAt: '2026-05-01',
    sourceId: 'kestova',
    hasIsolatedMic: true,
    micMixGain: 0.5,
    hasFacecam: true,
    captionCount: 2,
    ugc: { platform: 'ROBLOX', platformExperienceId: '7' },
  })
  // Broken JSON reads as an empty manifest. The duration must be absent as a key, not merely
  // undefined.
  const damaged = cloudClipToLibraryClip(clipWith({ manifest: '{ broken' }))
  expect([damaged.game, damaged.sourceId, 'durationSec' in damaged]).toEqual(['', 'cloud', false])
})

test('a received clip is as old as its arrival, and its copies count as received', () => {
  const received = clipWith({ origin: 'SHARE_CONNECT', capturedAt: '2020-01-01', contentHash: 'same' })
  expect(cloudClipDate(received)).toBe('2026-05-02')
  // This copy is an ordinary upload, but it has the content hash of the received clip and so
  // counts as shared. The third clip has no hash and stays out.
  const copy = clipWith({ cloudClipId: 'c2', contentHash: 'same' })
  expect([...sharedCloudClipIds([received, copy, clipWith({ cloudClipId: 'c3' })])]).toEqual(['c1', 'c2'])
})

// In the first row the service's `render: false` outweighs a file name that looks like a render.
test.each([
  [{ render: false, manifest: manifest({ clipBasename: 'a-styled.mp4' }) }, false],
  [{ manifest: manifest({ clipBasename: 'a-styled-uncaptioned.mp4' }) }, true],
  [{ manifest: manifest({ clipBasename: 'A-CAPTIONED.MOV' }) }, true],
  [{ manifest: manifest({ clipBasename: 'a-styled.tar.gz' }) }, false],
])('%o is a render: %s', (facts, expected) => {
  expect(isRenderedCloudClip(clipWith(facts))).toBe(expected)
})

// Only a pending check keeps a clip from being pulled, whereas sharing is refused for pending and
// flagged clips alike.
test('a flagged clip may come home, but goes nowhere else', () => {
  const flagged = clipWith({ safetyStatus: 'FLAGGED' })
  expect([canPullCloudClip(flagged), canShareCloudClip(flagged)]).toEqual([true, false])
})

test.each([
  [400, 'bad-range'],
  [409, 'not-ready'],
  [429, 'too-many'],
  [500, 'error'],
])('a trim that is refused with %i answers "%s"', async (status, expected) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  fakeService({ 'POST /api/cloud-clips/c1/trim': status })
  expect(await useCloudClipApi().trim('c1', 1, 2, 'key')).toEqual({ status: expected })
})

/**
 * The promise is awaited only after the timers have run. Awaited first, it would hang on the fake
 * clock.
 */
const askForStrip = async (stillWanted = () => true) => {
  const strip = useCloudClipApi().filmstripWhenReady('c1', stillWanted)
  await vi.runAllTimersAsync()
  return strip
}

test('a filmstrip is asked for until it is there, refused, or no longer wanted', async () => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // No strip yet, a failure worth retrying, then the strip: three asks. With the list used up, the
  // next poll gets a 404 and stops after one.
  const answers: (number | object)[] = [{}, 500, { filmstripUrl: 'strip' }]
  const ASK = 'POST /api/cloud-clips/c1/filmstrip'
  const { count, answers: service } = fakeService({ [ASK]: () => answers.shift() ?? 404 })
  expect([await askForStrip(), count(ASK)]).toEqual(['strip', 3])
  expect([await askForStrip(), count(ASK)], 'a 404 is final').toEqual([null, 4])
  service[ASK] = {}
  // The first check lowers this to 1 and lets one ask through; the second lowers it to 0 and ends
  // the poll.
  let left = 2
  expect([await askForStrip(() => (left -= 1) > 0), count(ASK)]).toEqual([null, 5])
})
