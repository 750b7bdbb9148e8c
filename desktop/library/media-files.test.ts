/*
 * Asks the media handler for real files, with and without byte ranges, and compares status,
 * headers and the length of the body. Each request takes the way that a page's request does: a
 * path becomes a media URL, then an address on the page server, and the handler turns it back into
 * a path. The last test checks that conversion by itself.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { mediaAddress } from '../../shared/media-url.ts'
import { mediaUrl, pathFromMediaUrl } from '../files/media-url.ts'
import { createMediaFiles } from './media-files.ts'

/**
 * Made while the module loads and not in a hook, because the tables below need the paths when the
 * tests are being collected.
 */
const folder = mkdtempSync(join(tmpdir(), 'kestova-media-'))
afterAll(() => rmSync(folder, { recursive: true, force: true }))
const path = join(folder, 'clip.mp4')
const empty = join(folder, 'empty.mp4')
// An array-like object without entries gives 1000 zero bytes.
writeFileSync(path, Buffer.from({ length: 1000 }))
writeFileSync(empty, '')
const playlist = join(folder, 'playlist.mp4')
writeFileSync(playlist, '#EXTM3U\n#EXTINF:2,\nhttp://elsewhere.test/film.ts\n')

/**
 * Everything counts as playable, so a 404 below is due to the file itself and not to its place.
 */
const serve = createMediaFiles({ isPlayable: async () => true })
const ask = (file: string, method: string, headers: Record<string, string> = {}) =>
  serve({
    method,
    headers: new Headers(headers),
    url: new URL(mediaAddress(mediaUrl(file)), 'http://kestova.localhost'),
  })

// The last byte is 999. "-500" means the last 500 bytes, so 1000 - 500 = 500 is the first one;
// ends beyond the file are brought back to 999. A start at 1000, an empty suffix, a reversed range
// and a list of ranges get 416 with no body.
test.each([
  ['bytes=0-', 206, 'bytes 0-999/1000', 1000],
  ['bytes=-500', 206, 'bytes 500-999/1000', 500],
  ['bytes=-2000', 206, 'bytes 0-999/1000', 1000],
  ['bytes=0-5000', 206, 'bytes 0-999/1000', 1000],
  ['bytes=10-19', 206, 'bytes 10-19/1000', 10],
  ['bytes=500-400', 416, 'bytes */1000', 0],
  ['bytes=1000-', 416, 'bytes */1000', 0],
  ['bytes=-0', 416, 'bytes */1000', 0],
  ['bytes=0-1,5-6', 416, 'bytes */1000', 0],
])('%s of a 1000-byte file', async (range, status, contentRange, length) => {
  const response = await ask(path, 'GET', { range })
  const body = await response.arrayBuffer()
  expect([response.status, response.headers.get('content-range'), body.byteLength]).toEqual([
    status,
    contentRange,
    length,
  ])
})

// HEAD tells the length but sends no body. The 9 bytes of a 404 are the text "Not found".
test.each([
  ['GET', path, 200, '1000', 1000],
  ['HEAD', path, 200, '1000', 0],
  ['GET', empty, 200, '0', 0],
  ['GET', folder, 404, null, 9],
  ['GET', playlist, 404, null, 9],
])('%s %s without a range', async (method, file, status, contentLength, length) => {
  const response = await ask(file, method)
  const body = await response.arrayBuffer()
  expect([response.status, response.headers.get('content-length'), body.byteLength]).toEqual([
    status,
    contentLength,
    length,
  ])
})

// The path must fit into one segment of letters, digits, "_" and "-", as a slash, "%" or "?" would
// otherwise be read as part of the address. A version, a trailing slash or a fragment must not
// change the path.
test('a path in any script survives the way through its address', () => {
  const file = '/клипы/ゲーム 100%?.mp4'
  const url = mediaUrl(file, '123-456')
  expect(url).toMatch(/^kestova-media:\/\/media\/[\w-]+\?v=123-456$/)
  for (const each of [url, mediaAddress(url), mediaUrl(file) + '/', mediaUrl(file) + '#t=3'])
    expect(pathFromMediaUrl(each)).toBe(file)
  for (const none of ['kestova-media://media/', 'https://media/abc', 'kestova-media://media/../x'])
    expect(pathFromMediaUrl(none)).toBeUndefined()
})
