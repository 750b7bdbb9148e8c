/*
 * Checks what the service makes of pictures and films before others see them, and what it refuses.
 * The first tests send real requests to a running service: `make` draws a file with ffmpeg, `send`
 * posts it in a form or `saveToCloud` takes it through the steps of an upload, and `fetched` loads
 * the result. Later ones call `createShownMedia` directly with replaced parts, to reach failures
 * that are hard to cause with real files. Service, session and folder are shared, so files of
 * earlier tests can still be there.
 */
import { execFile } from 'node:child_process'
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, truncateSync, writeFileSync } from 'node:fs'
import { request } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { promisify } from 'node:util'
import { deflateSync } from 'node:zlib'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { orientationNote } from '../../../shared/pictures/exif.ts'
import { readPicture } from '../../../shared/pictures/read-picture.ts'
import type { CloudClip } from '../clips/records.ts'
import type { Session } from '../sign-in-as.ts'
import { runTestService } from '../test-service.ts'
import { createFairTurns, createMediaTurns } from './fair-turns.ts'
import type { Files } from './files.ts'
import { createMediaTool, LimitError } from './media-tool.ts'
import { createShownMedia } from './shown-media.ts'

const service = runTestService()
const folder = mkdtempSync(join(tmpdir(), 'kestova-shown-'))
afterAll(() => rmSync(folder, { recursive: true }))
let mirelle: Session
beforeAll(async () => (mirelle = await service.as('mirelle')))

/**
 * `expect.poll` gives up after one second by default, which is too short for cutting a film.
 */
const WAITING = { timeout: 30_000 }
const PLACE = '+52.5200+013.4050/'

/** Makes a test file. Doesn't block, because the service runs in the same process. */
async function make(name: string, size: string, ...options: string[]) {
  const path = join(folder, name)
  // The source gives 3 frames: 0.3 seconds at 10 a second. The options come after this input, so
  // they can add a second one or set the output.
  await promisify(execFile)('ffmpeg', [
    '-v',
    'error',
    '-y',
    '-f',
    'lavfi',
    '-i',
    `testsrc=s=${size}:r=10:d=0.3`,
    ...options,
    path,
  ])
  return readFileSync(path)
}

async function send(route: string, content: Buffer, type: string, fields: Record<string, string> = {}) {
  const [method = '', path = ''] = route.split(' ')
  const body = new FormData()
  for (const [name, value] of Object.entries(fields)) body.append(name, value)
  body.append('file', new File([new Uint8Array(content)], 'a', { type }))
  // No content type here, because `fetch` adds it together with the boundary of the form.
  const headers = { authorization: `Bearer ${mirelle.access_token}` }
  const answer = await fetch(service.url + path, { method, headers, body })
  return { status: answer.status, body: (await answer.json()) as Record<string, string> }
}
async function saveToCloud(content: Buffer, filename: string, contentType: string) {
  const announcement = { filename, contentType, sizeBytes: content.length }
  const { uploadId, uploadUrl } = await service.ask<{ uploadId: string; uploadUrl: string }>(
    'POST /api/cloud-clips/presign',
    mirelle,
    announcement,
  )
  const headers = { 'content-type': contentType }
  await fetch(uploadUrl, { method: 'PUT', headers, body: new Uint8Array(content) })
  return service.ask<{ cloudClipId: string; clipUrl: string }>('POST /api/cloud-clips/commit', mirelle, { uploadId })
}

const fetched = async (address = '') => Buffer.from(await (await fetch(address)).arrayBuffer())

test.each([
  ['photo.jpg', 'image/jpeg', ['-frames:v', '1']],
  ['photo.png', 'image/png', ['-frames:v', '1']],
  ['photo.webp', 'image/webp', ['-frames:v', '1']],
  ['moving.gif', 'image/gif', []],
])('%s is reduced to the size in which it is shown', async (name, type, options) => {
  const { body } = await send(
    'PATCH /api/users/player-mirelle/profile-picture',
    await make(name, '3000x1500', ...options),
    type,
  )
  const shown = readPicture(await fetched(body['profilePictureLink']))
  // 4,500,000 pixels become 1448 × 724 = 1,048,352, in the same 2:1 shape. Only the GIF has
  // several frames, and it must still move.
  expect(shown).toMatchObject({ width: 1448, height: 724, isMoving: name === 'moving.gif' })
})

test('a photo taken sideways has the size in which it is seen', async () => {
  const photo = await make('side.jpg', '64x48', '-frames:v', '1')
  const note = Buffer.concat([Buffer.from('Exif\0\0'), orientationNote(6)])
  // The orientation goes right behind the two bytes that start a JPEG. The length of a segment
  // counts its own two bytes, but not the marker. Its upper byte is fixed at 0, so the note must
  // stay below 254 bytes.
  const turned = [photo.subarray(0, 2), Buffer.from([0xff, 0xe1, 0, note.length + 2]), note, photo.subarray(2)]
  const { body } = await send('POST /api/style-assets', Buffer.concat(turned), 'image/jpeg')
  expect(body).toMatchObject({ width: 48, height: 64 })
})

test('forms of one player are read one after another, and a cancelled one blocks none', async () => {
  const picture = await make('small.png', '64x48', '-frames:v', '1')
  const headers = {
    authorization: `Bearer ${mirelle.access_token}`,
    'content-type': 'multipart/form-data; boundary=a',
    'content-length': 1000,
  }
  // This form promises 1000 bytes and sends 3, so the service keeps waiting for the rest.
  // Destroying the request raises an error, which would fail the run without a handler.
  const stuck = request(`${service.url}/api/descriptions/images`, { method: 'POST', headers }).on('error', () => {})
  stuck.write('--a')
  await setTimeout(100)
  const next = send('POST /api/descriptions/images', picture, 'image/png')
  // The timer wins only if the second form has no answer after 300 ms.
  expect(await Promise.race([next, setTimeout(300, 'waits')])).toBe('waits')
  stuck.destroy()
  expect(await next).toMatchObject({ status: 201 })
})

test('a photo as phones store it can be seen by its owner and by others', async () => {
  const photo = readFileSync(join(import.meta.dirname, 'test', 'phone-photo.heic'))
  const { cloudClipId, clipUrl } = await saveToCloud(photo, 'IMG_1.HEIC', 'image/heic')
  const { shareToken } = await service.ask<{ shareToken: string }>(
    `POST /api/cloud-clips/${cloudClipId}/share-link`,
    mirelle,
    {},
  )
  const shared = await service.ask<{ clipUrl: string }>(`GET /api/cloud-clips/shared/${shareToken}`)
  for (const address of [clipUrl, shared.clipUrl])
    expect(readPicture(await fetched(address))).toMatchObject({ ending: '.jpg', width: 64, height: 48 })
})

test('a clip of any size that is deleted while parts of it are cut leaves nothing on the disk', async () => {
  const stored = join(service.dataFolder, 'files', 'uploads', 'player-mirelle')
  mkdirSync(stored, { recursive: true })
  // Earlier tests may have left files of this player here, so the end is compared with this list
  // and not with an empty folder.
  const before = readdirSync(stored)
  const { cloudClipId } = await saveToCloud(await make('parted.mp4', '639x479', '-c:v', 'mpeg4'), 'a.mp4', 'video/mp4')
  const cut = (endSeconds: number) =>
    service.ask<CloudClip>(`POST /api/cloud-clips/${cloudClipId}/trim`, mirelle, { startSeconds: 0, endSeconds })
  const parts = [await cut(0.1), await cut(0.2)]
  // The parts may still be in the making. Their source and the second part go away, but the first
  // part must still be finished.
  for (const id of [cloudClipId, parts[1]!.cloudClipId]) await service.ask(`DELETE /api/cloud-clips/${id}`, mirelle)
  const part = `/api/cloud-clips/${parts[0]!.cloudClipId}`
  await expect.poll(() => service.ask(`GET ${part}`, mirelle), WAITING).toMatchObject({ status: 'READY' })
  await service.ask(`DELETE ${part}`, mirelle)
  await expect.poll(() => readdirSync(stored), WAITING).toEqual(before)
})

test('files that are too large for anybody to see are refused', async () => {
  const cutOut = readFileSync(join(import.meta.dirname, 'test', 'cut-out-photo.heic')) // a corner of 10240 x 10240
  expect(await send('POST /api/posts', cutOut, 'image/heic')).toMatchObject({ status: 415 })
  // 108 million pixels at one bit each are 13.5 MB even before packing, so it is the pixels that
  // are too many, not the bytes.
  const picture = await make('huge.png', '12000x9000', '-frames:v', '1', '-pix_fmt', 'monob')
  expect(await send('POST /api/posts', picture, 'image/png')).toMatchObject({ status: 413 })
  const film = await make('huge.mp4', '8192x4400', '-frames:v', '1', '-preset', 'ultrafast')
  expect(await send('POST /api/posts/clip', film, 'video/mp4')).toMatchObject({ status: 413 })
  const [small, large] = [await make('small.h264', '64x48'), await make('large.h264', '8192x4400', '-frames:v', '1')]
  // The film starts at 64 × 48 and grows to 8192 × 4400. Its first size alone would let it pass,
  // so `refuseHugeFrames` has to look at the later key frames.
  writeFileSync(join(folder, 'growing.h264'), Buffer.concat([small, large]))
  // The drawn source is input 0 and stays unused. `-map 1` takes the joined stream, and `-c copy`
  // keeps both sizes in it.
  const growing = await make('growing.mp4', '64x48', '-i', join(folder, 'growing.h264'), '-map', '1', '-c', 'copy')
  expect(await send('POST /api/posts/clip', growing, 'video/mp4')).toMatchObject({ status: 413 })
  // ffmpeg writes the index of an MP4 at the end, so these 1000 bytes lack it.
  const cut = (await make('cut.mp4', '640x480')).subarray(0, 1000)
  expect(await send('POST /api/posts/clip', cut, 'video/mp4')).toMatchObject({ status: 415 })
})

test('a colour profile may be as large as that of a printer, but not fill the memory', async () => {
  const picture = await make('profile.png', '64x48', '-frames:v', '1')
  // The profile goes behind the signature (8 bytes) and the header chunk (25), or before the end
  // chunk (12).
  const [header, end] = [33, picture.length - 12]
  const sendWith = (bytes: number, place: number) => {
    const packed = Buffer.concat([
      Buffer.from('\0\0\0\0iCCPprofile\0\0'),
      deflateSync(Buffer.alloc(bytes)),
      Buffer.alloc(4),
    ])
    // The length of a PNG chunk counts only its data, without the 4 bytes each for length, type
    // and checksum.
    packed.writeUInt32BE(packed.length - 12)
    const parts = [picture.subarray(0, place), packed, picture.subarray(place)]
    return send('POST /api/posts', Buffer.concat(parts), 'image/png')
  }
  for (const place of [header, end]) {
    // Zeros pack to about a thousandth, so both files are small. Unpacked, 4,000,000 bytes are
    // within the 16,777,216 that `refuseHugeProfile` allows, and 20,000,000 are not.
    expect(await sendWith(4e6, place)).toMatchObject({ status: 201 })
    expect(await sendWith(20e6, place)).toMatchObject({ status: 413 })
  }
})

test('a film whose frames all show the same bytes cannot fill the disk', async () => {
  const sound = ['-f', 'lavfi', '-i', 'sine=d=0.3', '-c:a', 'pcm_s16le'] // parts the frames, so that each has a place
  // This makes about 30 frames, of which normally only the first is a key frame.
  // `refuseHugeFrames` decodes just key frames, so it does not meet the changed ones.
  const film = await make('repeated.mov', '64x48', ...sound, '-r', '100', '-g', '99')
  const fragment = Buffer.from('\0\0\0\x08moof') // films with fragments are copied
  const filling = Buffer.alloc(1e6)
  filling.writeUInt32BE(filling.length - 4)
  filling[4] = 12 // decoders skip it
  // Both positions are those of the counts, and the entries follow 4 bytes later. The table of
  // sizes has one more field before its count.
  const [sizes, places] = [film.indexOf('stsz') + 12, film.indexOf('stco') + 8]
  // Frame 0 keeps its size and place, so that the film can still be probed and decoded. The others
  // claim 1,000,000 bytes each.
  for (let frame = 1; frame < film.readUInt32BE(sizes); frame++)
    film.writeUInt32BE(filling.length, sizes + 4 + frame * 4)
  // Later places all point to the first filling, 8 bytes behind the film. If one place holds
  // several frames, they read on into the next filling.
  for (let place = 1; place < film.readUInt32BE(places); place++)
    film.writeUInt32BE(film.length + fragment.length, places + 4 + place * 4)
  const whole = Buffer.concat([film, fragment, filling, filling, filling])
  // A copy would take about 29 MB, from a file of little more than 3 MB. `remake` allows twice the
  // file and 1 MiB, about 7 MB.
  expect(await send('POST /api/posts/clip', whole, 'video/quicktime')).toMatchObject({ status: 413 })
})

test.each([
  ['film.mp4', 'video/mp4', []],
  ['fragments.mp4', 'video/mp4', ['-movflags', '+frag_keyframe+empty_moov']],
  ['film.webm', 'video/webm', []],
])('%s contains no location, neither when it is posted nor when it is shared', async (name, type, options) => {
  const notes = ['-metadata', `location=${PLACE}`, '-metadata', `comment=${PLACE}`]
  const film = await make(name, '64x48', ...notes, ...options)
  expect(film.includes(PLACE)).toBe(true)
  const { body } = await send('POST /api/posts/clip', film, type, { caption: 'From the road' })
  const post = await service.ask<{ media: { url: string }[] }>(`GET /api/posts/${body['postId']}`, mirelle)
  expect(JSON.stringify(post)).toContain('http')
  const address = /"(http[^"]+\.(?:mp4|webm)\?[^"]+)"/.exec(JSON.stringify(post))?.[1]
  const posted = await fetched(address)
  // The length proves that a film was loaded, as a short error answer would contain no location
  // either.
  expect([posted.length > 1000, posted.includes(PLACE)]).toEqual([true, false])

  const clip = await saveToCloud(film, name, type)
  expect(film.equals(await fetched(clip.clipUrl))).toBe(true)
  // This address leads to the file with the location, so a comment must not pass it on to others.
  const comment = { body: 'Look', gifUrl: clip.clipUrl }
  expect(await service.statusOf(`POST /api/posts/${body['postId']}/comments`, mirelle, comment)).toBe(400)
  const { shareToken } = await service.ask<{ shareToken: string }>(
    `POST /api/cloud-clips/${clip.cloudClipId}/share-link`,
    mirelle,
    {},
  )
  const open = () => service.ask<{ clipUrl: string }>(`GET /api/cloud-clips/shared/${shareToken}`)
  const [shared, ...others] = await Promise.all([open(), open(), open()])
  expect((await fetched(shared?.clipUrl)).includes(PLACE)).toBe(false)
  expect(others).toEqual([shared, shared]) // each copy could be as large as a disk has room
})

test('a player with many requests only delays their own', async () => {
  const turns = createFairTurns(2)
  const done: string[] = []
  const ask = (player: string, count: number) =>
    Array.from({ length: count }, (_, index) =>
      turns.take(player, async () => {
        await setTimeout(5)
        done.push(`${player} ${index}`)
      }),
    )
  await Promise.all([...ask('a', 20), ...ask('b', 20), ...ask('c', 1)])
  expect(done).toHaveLength(41)
  // In the order of asking, this one would end last, at index 40.
  expect(done.indexOf('c 0')).toBeLessThan(4)
})

test('a picture does not wait for the films of others', async () => {
  // A probe that never answers keeps its film turn for good. The photo gets through because
  // pictures have turns of their own.
  const tool = { ...createMediaTool(), probe: () => new Promise<undefined>(() => {}) }
  const files = { pathOf: (file) => file } as Partial<Files> as Files
  const shownMedia = createShownMedia({ files, tool, turns: createMediaTurns() })
  for (const player of ['a', 'b', 'c', 'd']) void shownMedia.copyOf(player, 'uploads/long.mp4')
  const photo = await make('wide.jpg', '300x150', '-frames:v', '1')
  // 300 × 150 is 45,000 pixels, so the photo is redrawn, which takes a turn. 100 × 50 is exactly
  // the 5000 allowed.
  expect(await shownMedia.picture('e', photo, { mostPixels: 5000 })).toMatchObject({ width: 100, height: 50 })
})

test('a film that was sent as a photo is checked as a photo', async () => {
  await make('film.mp4', '64x48')
  const files = { pathOf: () => join(folder, 'film.mp4') } as Partial<Files> as Files
  const shownMedia = createShownMedia({ files, tool: createMediaTool(), turns: createMediaTurns() })
  // The ending of the name decides that this is read as a picture, and the bytes of an MP4 are
  // neither a known picture nor HEIC.
  await expect(shownMedia.copyOf('a', 'uploads/photo.heic')).rejects.toMatchObject({ code: 'UNSUPPORTED' })
})

test('a huge file is refused before it is read', async () => {
  const path = join(folder, 'huge.jpg')
  writeFileSync(path, '')
  // The file gets 51 MiB of zeros, one more than allowed. If they were read, the answer would be
  // UNSUPPORTED, so TOO_LARGE shows that the size was checked first.
  truncateSync(path, 51 * 2 ** 20)
  const files = { pathOf: () => path } as Partial<Files> as Files
  const shownMedia = createShownMedia({ files, tool: createMediaTool(), turns: createMediaTurns() })
  await expect(shownMedia.copyOf('a', 'uploads/huge.jpg')).rejects.toMatchObject({ code: 'TOO_LARGE' })
})

test.each([
  ['cannot be read', new Error('ffmpeg ended with 1: Invalid data found'), 'UNSUPPORTED'],
  ['takes too long', new LimitError(), 'TOO_LARGE'],
])('a film that %s is refused for this reason', async (_, failure, code) => {
  await make('plain.mp4', '64x48')
  // `probe` is still the real one and accepts the film, so the failure comes from the first run,
  // in `refuseHugeFrames`, and `refusalFor` chooses the code.
  const tool = { ...createMediaTool(), run: () => Promise.reject(failure) }
  const files = { pathOf: () => join(folder, 'plain.mp4') } as Partial<Files> as Files
  const shownMedia = createShownMedia({ files, tool, turns: createMediaTurns() })
  await expect(shownMedia.copyOf('a', 'uploads/plain.mp4')).rejects.toMatchObject({ code })
})

test('ffmpeg says when it has run out of time', async () => {
  // The source has no duration, so only the limit of one second can end it.
  const endless = ['-f', 'lavfi', '-i', 'testsrc=s=1920x1080', '-f', 'null', '-']
  await expect(createMediaTool().run(endless, { seconds: 1 })).rejects.toBeInstanceOf(LimitError)
})
