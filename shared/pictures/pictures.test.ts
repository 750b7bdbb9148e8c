/*
 * Checks, with pictures and films that ffmpeg draws into a temporary folder, that cleaning removes
 * a planted place while the decoded frames stay the same. Notes are spliced into a file's bytes in
 * memory, and the cleaned copy is written out so that ffmpeg can hash it against the file on disk,
 * which never had those notes. Further tests change sizes or repeat parts to reach the limits of
 * `readPicture`. All tests need an `ffmpeg` command that can be found by name.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { orientationNote } from './exif.ts'
import { filmWithoutTraces } from './film-without-traces.ts'
import { readPicture } from './read-picture.ts'

const folder = mkdtempSync(join(tmpdir(), 'kestova-pictures-'))
afterAll(() => rmSync(folder, { recursive: true }))

const ffmpeg = (...args: string[]) => execFileSync('ffmpeg', ['-v', 'error', '-y', ...args])
/**
 * Hashes the decoded frames, so changed metadata doesn't count. If ffmpeg turned pictures by
 * itself, a cleaned photo with turn 6 would get another hash than its file on disk, which has no
 * such note.
 */
const pixelsOf = (path: string) => ffmpeg('-noautorotate', '-i', path, '-map', '0:v', '-f', 'md5', '-').toString()
function make(name: string, ...options: string[]) {
  const path = join(folder, name)
  ffmpeg('-f', 'lavfi', '-i', 'testsrc=s=64x48:r=5:d=1', ...options, path)
  return readFileSync(path)
}

const PLACE = 'N 52.5200 E 13.4050'
/** A photo's notes as phones write them: how to turn it, and where it was taken. */
const NOTES = Buffer.concat([orientationNote(6), Buffer.from(PLACE)])
const number = (value: number, bytes: 2 | 4, isLittle = false) => {
  const buffer = Buffer.alloc(bytes)
  if (isLittle) buffer.writeUIntLE(value, 0, bytes)
  else buffer.writeUIntBE(value, 0, bytes)
  return buffer
}
const at = (file: Buffer, place: number, part: Buffer) =>
  Buffer.concat([file.subarray(0, place), part, file.subarray(place)])

const cases = [
  {
    name: 'photo.jpg',
    turn: 6,
    // A segment's length counts its own two bytes, hence + 2. The text behind the photo checks
    // that `readJpeg` stops at the end marker.
    withNotes: (file: Buffer) => {
      const notes = Buffer.concat([Buffer.from('Exif\0\0'), NOTES])
      const noted = at(file, 2, Buffer.concat([Buffer.from([0xff, 0xe1]), number(notes.length + 2, 2), notes]))
      return Buffer.concat([noted, Buffer.from(`a film behind the photo, ${PLACE}`)])
    },
  },
  {
    name: 'photo.png',
    turn: 6,
    // The signature takes 8 bytes and the IHDR chunk 25, so at 33 the note stands right behind the
    // header.
    withNotes: (file: Buffer) =>
      at(file, 33, Buffer.concat([number(NOTES.length, 4), Buffer.from('eXIf'), NOTES, number(0, 4)])),
  },
  {
    name: 'moving.gif',
    turn: 1,
    withNotes: (file: Buffer) =>
      at(file, file.length - 1, Buffer.concat([Buffer.from([0x21, 0xfe, PLACE.length]), Buffer.from(`${PLACE}\0`)])),
  },
  {
    name: 'photo.webp',
    turn: 1,
    // The place has 19 characters; the added space makes the size even, so the chunk needs no
    // filling byte.
    withNotes: (file: Buffer) =>
      Buffer.concat([file, Buffer.from('XMP '), number(PLACE.length + 1, 4, true), Buffer.from(`${PLACE} `)]),
  },
]

test.each(cases)('$name loses its place, and nothing that is seen', ({ name, turn, withNotes }) => {
  const still = name.endsWith('.gif') ? [] : ['-frames:v', '1']
  const noted = withNotes(make(name, ...still))
  expect(noted.includes(PLACE)).toBe(true)
  const picture = readPicture(noted)
  expect(picture).toMatchObject({ width: 64, height: 48, turn, isMoving: name === 'moving.gif' })
  const clean = Buffer.from(picture?.clean() ?? [])
  expect(clean.includes(PLACE)).toBe(false)
  expect(readPicture(clean)).toMatchObject({ turn })
  writeFileSync(join(folder, `clean-${name}`), clean)
  expect(pixelsOf(join(folder, `clean-${name}`))).toBe(pixelsOf(join(folder, name)))
  // Cut off after 0, 7, 14 and so on bytes, a file may give a picture or undefined, but neither
  // reading nor cleaning may throw.
  for (let length = 0; length < noted.length; length += 7) readPicture(noted.subarray(0, length))?.clean()
})

test('an animation counts as large as its largest frame', () => {
  const gif = make('large.gif')
  const frame = gif.indexOf(Buffer.from([0x2c, 0, 0, 0, 0]))
  gif.writeUInt16LE(60_000, frame + 5)
  expect(readPicture(gif)).toMatchObject({ width: 60_000, height: 48 })
})

/** Programs skip these parts, which look like the size of another picture, or hide the real one. */
test.each([
  ['photo.png', 8, Buffer.concat([number(13, 4), Buffer.from('aaAa'), number(1, 4), number(1, 4), Buffer.alloc(9)])],
  ['photo.jpg', 2, Buffer.from([0xff, 0x01])],
])('the size of %s is the one that programs find', (name, place, skipped) => {
  expect(readPicture(at(make(name, '-frames:v', '1'), place, skipped))).toMatchObject({ width: 64, height: 48 })
})

test('a photo that is drawn over and over again is none', () => {
  // Without the two bytes of the end marker, more scans can follow. The photo brings its own, so
  // `drawn(200)` has at least 201, above the limit of 50.
  const photo = make('photo.jpg', '-frames:v', '1').subarray(0, -2)
  const scan = photo.subarray(photo.indexOf(Buffer.from([0xff, 0xda])))
  const drawn = (times: number) => readPicture(Buffer.concat([photo, ...Array.from({ length: times }, () => scan)]))
  expect([drawn(2), drawn(200)]).toEqual([expect.objectContaining({ width: 64 }), undefined])
})

test('a photo with countless notes is none, as they take long to read', () => {
  // The shortest comment segment: its length of 2 covers only the length field. 200,000 of them
  // exceed the 100,000 parts that `readPicture` accepts.
  const note = Buffer.from([0xff, 0xfe, 0, 2])
  const noted = (times: number) =>
    readPicture(at(make('photo.jpg', '-frames:v', '1'), 2, Buffer.alloc(4 * times, note)))
  expect([noted(20), noted(200_000)]).toEqual([expect.objectContaining({ width: 64 }), undefined])
})

const subtitles = join(folder, 'place.srt')
writeFileSync(subtitles, `1\n00:00:00,000 --> 00:00:01,000\n${PLACE}`)

test('a film loses its place, also from subtitles and behind its end, and not a frame', async () => {
  const notes = ['-i', subtitles, '-c:s', 'mov_text', '-metadata', `location=${PLACE}`, '-metadata', 'title=Anna']
  const behind = Buffer.concat([number(8 + PLACE.length, 4), Buffer.from(`free${PLACE}`)])
  const film = Buffer.concat([make('film.mov', ...notes), behind])
  // Four pieces mean three places: in the subtitles, in the metadata and in the box behind the
  // end.
  expect(film.toString('latin1').split(PLACE)).toHaveLength(4)
  const clean = Buffer.from((await (await filmWithoutTraces(new Blob([film])))?.arrayBuffer()) ?? new ArrayBuffer())
  expect([clean.length, clean.includes(PLACE), clean.includes('Anna')]).toEqual([film.length, false, false])
  writeFileSync(join(folder, 'clean.mov'), clean)
  expect(pixelsOf(join(folder, 'clean.mov'))).toBe(pixelsOf(join(folder, 'film.mov')))

  const own = new Blob([make('own.mp4')])
  // `toBe` asks for the very same Blob, which comes back only when there is nothing to change.
  expect(await filmWithoutTraces(own)).toBe(own)
})
