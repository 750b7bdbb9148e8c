/*
 * Runs the Medal source against a made-up home folder with real video files, settings, a clip
 * list, a game list and a small database, and compares the resulting clips in order. Two smaller
 * tests feed the title finder and the entry reader directly. The sample video is made once and
 * copied wherever a clip is needed.
 */
import { copyFileSync, mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import Database from 'better-sqlite3'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createPlayer, filesBelow, makeClip } from '../../test/library-fixture.ts'
import { createFileFacts } from '../video-files.ts'
import { medalClipsSource } from './medal-clips.ts'
import { readMedalStoreEntry } from './medal-store.ts'
import { titleInMetadata } from './medal-titles.ts'

const player = createPlayer()
const sample = player.at('sample.mp4')
const medal = player.at('Medal')
const captures = player.at('Captures')
beforeAll(() => makeClip(sample))
afterAll(player.remove)

function put(path: string) {
  mkdirSync(dirname(path), { recursive: true })
  copyFileSync(sample, path)
  return path
}
function putJson(path: string, value: unknown) {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, JSON.stringify(value))
}
/** A clip's record as Medal packs it: some bytes, the key, the text. */
const packed = (title: string) =>
  Buffer.concat([
    Buffer.from([0x01, 0x57]),
    Buffer.from('title'),
    Buffer.from([(title.length << 4) | 7]),
    Buffer.from(title),
  ])

// The four expected clips come from different routes: "My edit" from the clip list, "Best one"
// from the database, "Valorant" from its file name, and "party" from a plain folder that has
// nothing to do with Medal.
test('edits stand for their clips, and every file keeps the name its player gave it', async () => {
  const edit = put(join(medal, 'Clips', 'Halo', 'Clip-edit.mp4'))
  const original = put(join(medal, 'Clips', 'Halo', 'Clip.mp4'))
  const titled = put(join(medal, 'Clips', 'Halo', 'Other.mp4'))
  put(join(captures, 'MedalTVValorant20240501211309.mp4'))
  put(join(captures, 'party.mp4'))
  put(join(captures, 'party.trimming.mp4'))
  writeFileSync(join(dirname(edit), 'Clip-edit.jpg'), 'a picture')
  putJson(join(medal, '.Thumbnails', 'Other.jpg'), 'a picture')
  const data = player.at('AppData', 'Medal')
  putJson(join(data, 'settings.json'), { recorder: { clipFolder: medal } })
  // The edit names its original, which must therefore vanish from the result. 95,000 is above
  // 7,200, so it is read as milliseconds and gives 95 seconds, not the 2 of the file itself. The
  // second clip lies outside the roots and must not appear.
  putJson(join(data, 'clips.json'), {
    clips: [
      { FilePath: edit, originalFilePath: original, Title: 'My edit', duration: 95_000, categoryId: 7 },
      { FilePath: join(player.home, 'elsewhere.mp4') },
    ],
  })
  putJson(join(data, 'game.json'), {
    games: [{ categoryId: 7, categoryName: 'Halo Infinite', coverPhoto: 'https://covers/halo' }],
  })
  const database = new Database(join(data, 'medal-player.db'))
  database.pragma('journal_mode = WAL')
  database.exec('CREATE TABLE contents (video_path TEXT, metadata BLOB)')
  // "Best one" has 8 bytes, so its head byte is 0x87: the length in the upper half, the text type
  // 7 in the lower.
  database.prepare('INSERT INTO contents VALUES (?, ?)').run(titled, packed('Best one'))
  database.close()
  const before = [medal, captures, data].map(filesBelow)

  // With no usual roots, the Medal folder can be found only through settings.json.
  const places = { programData: [player.at('AppData')], usualRoots: [] }
  const facts = createFileFacts(() => undefined)
  const source = medalClipsSource(() => [captures], facts, player.at('temp'), places)
  const clips = await source.scan()
  expect(
    clips.map((clip) => [clip.title, clip.game, clip.sourceId, clip.sourceName, clip.durationSec, !!clip.thumbnailUrl]),
  ).toEqual([
    ['My edit', 'Halo Infinite', 'medal', 'Medal', 95, true],
    ['Best one', 'Halo', 'medal', 'Medal', 2, true],
    ['Valorant', 'Valorant', 'medal', 'Medal', 2, false],
    ['party', 'Unknown', 'folder', 'Captures', 2, false],
  ])
  // The scan must leave no trace in the player's folders, not even the files that opening a
  // database creates beside it.
  expect([medal, captures, data].map(filesBelow)).toEqual(before)
})

// Up to 11 bytes the length sits in the head byte; the 40 letters need the long form, 0xc7 and a
// length byte. The head 0x21 has the type 1 instead of 7, so no title is read.
test('a title is found in its packed record, or not at all', () => {
  expect(titleInMetadata(packed('Ace!'))).toBe('Ace!')
  const long = 'x'.repeat(40)
  const head = Buffer.concat([Buffer.from('\x57title', 'latin1'), Buffer.from([0xc7, long.length])])
  expect(titleInMetadata(Buffer.concat([head, Buffer.from(long)]))).toBe(long)
  expect(titleInMetadata(Buffer.from('\x57title\x21', 'latin1'))).toBeUndefined()
})

// 1,500 ms is 1.5 s and rounds to 2; a numeric text counts as a number; 0 and anything longer than
// a day count as unknown.
test.each([
  [{ durationMs: 1500 }, 2],
  [{ duration: '60' }, 60],
  [{ duration: 0 }, undefined],
  [{ lengthMs: 86_400_001_000 }, undefined],
])('a length stored as %j', (stored, durationSec) => {
  expect(readMedalStoreEntry({ path: '/x.mp4', ...stored })?.durationSec).toBe(durationSec)
})
