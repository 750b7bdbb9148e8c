/*
 * Checks how trailer addresses are read and built: which ones hold a YouTube id, which are
 * streams, and what gets framed in browsers and in the apps.
 */
import { expect, test } from 'vitest'
import { fakeBridge, fakeService } from '../../../test/fakes.ts'
import { buildYoutubeEmbedUrl, extractYoutubeId, isHlsUrl } from './trailer-embed.ts'

// A host must equal a known one or end in a dot and its name, so notyoutube.com gives null.
test.each([
  ['https://youtu.be/abc/more?t=3', 'abc'],
  ['https://www.youtube.com/watch?v=abc', 'abc'],
  ['https://www.youtube-nocookie.com/embed/abc?rel=0', 'abc'],
  ['https://youtu.be/', null],
  ['https://www.youtube.com/@channel', null],
  ['https://notyoutube.com/watch?v=abc', null],
  ['watch?v=abc', null],
])('the video of %s', (url, id) => {
  expect(extractYoutubeId(url)).toBe(id)
})

test('a stream is told by its ending, whatever follows', () => {
  expect(['https://a.test/x.m3u8?key=1', 'https://a.test/x.mp4', undefined].map(isHlsUrl)).toEqual([true, false, false])
})

test('browsers frame the player itself, the apps a page of the site', () => {
  fakeService({})
  const options = { autoplay: true, mute: true, loop: false, controls: false }
  // The slash in the id has to become %2F, or it would start another path segment.
  const inBrowser = new URL(buildYoutubeEmbedUrl('a/b', options))
  expect([inBrowser.host, inBrowser.pathname]).toEqual(['www.youtube-nocookie.com', '/embed/a%2Fb'])
  expect([inBrowser.searchParams.get('origin'), inBrowser.searchParams.has('loop')]).toEqual([location.origin, false])

  // From here on the same call builds the relay address, so the browser checks must come first.
  fakeBridge()
  expect(buildYoutubeEmbedUrl('a&b', options)).toBe(
    'https://site.test/youtube-embed.html?v=a%26b&autoplay=1&mute=1&loop=0&controls=0',
  )
})
