/*
 * Pins down small rules of the client, each by itself: tables of inputs for ages, file names and
 * links, then short scenes for overlays, videos and cached reads. The scenes depend on the order
 * of their calls, since each step builds on what the one before left behind.
 */
import { effectScope, ref } from 'vue'
import { afterEach, expect, test, vi } from 'vitest'
import { isMinor } from './age.ts'
import { dismissTop, holdBackDismiss, useBackDismiss } from './back-dismiss.ts'
import { cachedRead } from './cached-read.ts'
import { createMediaSuspender } from './desktop/media-suspender.ts'
import { structuredDataText } from './document-head.ts'
import { normalizeLink } from './external-links.ts'
import { fileNameFromDisposition } from './file-name.ts'

afterEach(() => vi.restoreAllMocks())

// The limit is 13 years: who was born on 31 December 2013 reaches it on this very day, who was
// born a day later is still 12. Text that is no date counts as not a minor.
test.each([
  ['2013-12-31', false],
  ['2014-01-01', true],
  ['2013-12-30T00:00:00.000Z', false],
  ['', false],
  ['soon', false],
])('on 31 December 2026 someone born on "%s" is a minor: %s', (birthDate, expected) => {
  vi.useFakeTimers({ now: new Date(2026, 11, 31, 9) })
  expect(isMinor(birthDate)).toBe(expected)
})

// The encoded `filename*` wins wherever it stands, but its cut-off escape `%A` makes the plain
// name count. Slashes turn into spaces and the invisible direction mark goes; if nothing is left,
// there is no name.
test.each([
  [`attachment; filename="plain.mp4"; filename*=UTF-8''%C3%9Clo%20clip.mp4`, 'Ülo clip.mp4'],
  ['attachment; filename=clip.mp4; size=3', 'clip.mp4'],
  [`attachment; filename*=UTF-8''%E0%A4%A; filename="kept.mp4"`, 'kept.mp4'],
  ['attachment; filename="../../etc/pass\u202ewd"', '.. .. etc passwd'],
  ['attachment; filename="//\u0007"', undefined],
  [undefined, undefined],
])('the download %j is named %j', (header, expected) => {
  expect(fileNameFromDisposition(header)).toBe(expected)
})

test.each([
  ['twitch.tv/mirelle', 'https://twitch.tv/mirelle'],
  ['//twitch.tv', 'https://twitch.tv'],
  [' HTTP://Twitch.tv ', 'HTTP://Twitch.tv'],
])('%s becomes %s', (text, expected) => {
  expect(normalizeLink(text)).toBe(expected)
})

test('structured data never closes its script', () => {
  const record = { name: '</script><b>&' }
  expect(structuredDataText(record)).not.toMatch(/[<>&]/)
  // Parsing must give the same record back, so the escapes have to be JSON's own; HTML entities
  // would stay in the text.
  expect(JSON.parse(structuredDataText(record))).toEqual(record)
})

test('going back closes the newest overlay, unless one holds the page', () => {
  const scope = effectScope()
  const [panel, sheet, held] = [ref(true), ref(true), ref(false)]
  scope.run(() => {
    holdBackDismiss(held)
    useBackDismiss(panel, () => (panel.value = false))
    useBackDismiss(sheet, () => (sheet.value = false))
  })
  held.value = true
  // While held, the call still answers true although both overlays stay open: true means that
  // going back has been dealt with.
  expect([dismissTop(), panel.value, sheet.value]).toEqual([true, true, true])
  held.value = false
  expect([dismissTop(), panel.value, sheet.value]).toEqual([true, true, false])
  expect([dismissTop(), panel.value]).toEqual([true, false])
  expect(dismissTop()).toBe(false)
  scope.stop()
})

test('only what the absence paused plays on', () => {
  const videos = ['paused by the user', 'playing', 'taken away'].map((name) => {
    const video = document.createElement('video')
    let isPaused = name.startsWith('paused')
    // `paused` is read-only on a real element, so each video gets its own getter over `isPaused`.
    Object.defineProperty(video, 'paused', { get: () => isPaused })
    video.pause = () => void (isPaused = true)
    video.play = async () => void (isPaused = false)
    document.body.append(video)
    return video
  })
  const media = createMediaSuspender()
  media.suspend()
  // By now the playing video is paused as well; a second call must not forget that the first one
  // paused it.
  media.suspend()
  videos[2]?.remove()
  media.resume()
  expect(videos.map((video) => video.paused)).toEqual([true, false, true])
})

test('reads are shared for a minute, empty answers are not', async () => {
  vi.useFakeTimers()
  const read = vi.fn<() => Promise<string>>().mockResolvedValueOnce('').mockResolvedValue('found')
  const ask = () => cachedRead('u1', 'badge', read)
  expect(await ask()).toBe('')
  expect(await Promise.all([ask(), ask()])).toEqual(['found', 'found'])
  // Three calls, two reads: the empty answer was not kept, and the two simultaneous calls shared
  // one.
  expect(read).toHaveBeenCalledTimes(2)
  vi.advanceTimersByTime(60_000)
  await ask()
  expect(read).toHaveBeenCalledTimes(3)
})
