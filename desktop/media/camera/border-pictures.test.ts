/*
 * Tests border pictures with real files that ffmpeg draws into a temporary folder. The tests share
 * one store below that folder, which is why they compare its content before and after instead of
 * expecting it empty. The cases go from keeping and previewing a picture, through the reasons for
 * refusal, to downloads, for which a small local server plays the service.
 */
import { execFileSync } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { createBorderPictures } from './border-pictures.ts'
import { ffmpegPath } from '../test/clips.ts'

const folder = mkdtempSync(join(tmpdir(), 'kestova-borders-'))
afterAll(() => rmSync(folder, { recursive: true, force: true }))
const stored = join(folder, 'stored')
const pictures = createBorderPictures({ folder: stored, ffmpegPath: () => ffmpegPath })

/** A picture whose left part is transparent. */
function draw(name: string, { format = 'rgba', clearShare = 0.5, size = '64x32', frames = 1 } = {}) {
  const path = join(folder, name)
  // Alpha is 0 left of W*clearShare and 255 from there on: at 64 wide and 0.5, columns 0 to 31 are
  // clear. Red falls by 80 with each frame, so that the frames of a moving picture differ.
  const source = `color=red:s=${size},format=rgba,geq=r=255-80*N:g=0:b=0:a='255*gte(X,W*${clearShare})',format=${format}`
  const lossless = name.endsWith('webp') ? ['-lossless', '1'] : []
  execFileSync(ffmpegPath, [
    '-v',
    'error',
    '-y',
    '-f',
    'lavfi',
    '-i',
    source,
    '-frames:v',
    String(frames),
    ...lossless,
    path,
  ])
  return path
}

test.each(['border.png', 'border.webp'])('%s is kept once and can be looked at', async (name) => {
  const path = draw(name)
  const first = await pictures.readBorderPictureFile(path)
  // The stored name is 64 hex digits and an ending. Reading the same file again must give the same
  // name.
  expect(first).toMatchObject({ ok: true, image: expect.stringMatching(/^[\da-f]{64}\./) })
  expect(await pictures.readBorderPictureFile(path)).toEqual(first)
  const image = first.ok ? first.image : ''
  expect(pictures.borderPicturePath(image)).toBe(join(stored, image))
  const preview = await pictures.borderPicturePreview(image)
  // The preview must hold the very bytes of the source, so the picture may not be encoded anew on
  // its way into the store.
  expect(preview?.split(',')).toEqual([`data:image/${name.split('.')[1]};base64`, readFileSync(path, 'base64')])
  // From the store this path leads to the picture just drawn, which exists. The undefined thus
  // shows that names leading out of the store are refused, and not merely that a file is missing.
  expect(await pictures.borderPicturePreview(`../${name}`)).toBeUndefined()
})

const write = (name: string, content: string | Buffer) => {
  writeFileSync(join(folder, name), content)
  return join(folder, name)
}
// The third item makes the picture only when its test runs. A share of 0.01 clears just column 0
// of 64, which must still count as opaque although the header declares alpha. The cut file keeps
// 60 bytes, enough for an intact header, so its refusal has to come from a later step than the
// header check.
test.each<[string, string, () => string]>([
  ['without an alpha channel', 'opaque', () => draw('rgb.png', { format: 'rgb24' })],
  ['with next to nothing clear', 'opaque', () => draw('full.png', { clearShare: 0.01 })],
  ['of the wide web', 'opaque', () => draw('rgb.webp', { format: 'bgr0' })],
  ['that moves', 'unsupported', () => draw('moves.webp', { frames: 3 })],
  ['too wide', 'too-large', () => draw('wide.png', { size: '4098x2' })],
  ['of too many bytes', 'too-large', () => write('heavy.png', Buffer.alloc(5 * 1024 * 1024 + 1))],
  ['cut off', 'unreadable', () => write('cut.png', readFileSync(draw('whole.png')).subarray(0, 60))],
  ['drawn by words', 'svg', () => write('words.svg', ' \n<?xml version="1.0"?><SVG width="9">')],
  ['that is none', 'unsupported', () => write('text.png', 'text')],
  ['that is missing', 'unreadable', () => join(folder, 'missing.png')],
])('a picture %s is refused: %s', async (_, problem, make) => {
  // The store may not exist yet if this case runs alone. The new pictures land beside it, so a
  // difference could only come from a refused picture that was kept.
  const before = readdirSync(folder).includes('stored') ? readdirSync(stored) : []
  expect(await pictures.readBorderPictureFile(make())).toEqual({ ok: false, problem })
  expect(readdirSync(folder).includes('stored') ? readdirSync(stored) : []).toEqual(before)
})

test('pictures come over safe connections alone', async () => {
  for (const url of ['http://127.0.0.1/border.png', 'file:///etc/passwd', 'border.png'])
    expect(await pictures.downloadBorderPicture(url)).toEqual({ ok: false, problem: 'unreadable' })
})

test('the service that the program is set up for may send them as it does', async () => {
  const picture = readFileSync(draw('sent.png'))
  // Port 0 lets the system choose a free one. The address is known only after "listening", so the
  // URL can't be built earlier.
  const server = createServer((_, response) => response.end(picture)).listen(0, '127.0.0.1')
  await once(server, 'listening')
  const serviceUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  // The service's URL is given on creation, so this takes a second instance; the one above was
  // made without it.
  const ofService = createBorderPictures({ folder: stored, ffmpegPath: () => ffmpegPath, serviceUrl })
  expect(await ofService.downloadBorderPicture(`${serviceUrl}/border`)).toMatchObject({ ok: true })
  expect(await ofService.downloadBorderPicture('http://127.0.0.1:1/border')).toMatchObject({ ok: false })
  server.close()
})
