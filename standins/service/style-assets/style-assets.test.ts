/*
 * Tests uploads and access rules directly on the asset service, without HTTP, but with a real
 * store, real files and the real media tool in a temporary folder. The tests share this setup, and
 * each uploads what it needs, so none relies on the assets of another. Sounds are built in memory
 * by wave, which makes their exact length known.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createStore, type Store } from '../data/store.ts'
import { createMediaTurns } from '../media/fair-turns.ts'
import { createFiles } from '../media/files.ts'
import { createMediaTool } from '../media/media-tool.ts'
import { PIXEL } from '../media/pixel.ts'
import { createShownMedia } from '../media/shown-media.ts'
import type { Player } from '../people/records.ts'
import { createKestovaSounds, type KestovaSounds } from './kestova-sounds.ts'
import { createStyleAssets, type StyleAssets } from './style-assets.ts'

/**
 * Only the userId is filled in, so code under test that reads another field of a player would find
 * it undefined.
 */
const [mirelle, brandt] = ['mirelle', 'brandt'].map((userId) => ({ userId }) as Player) as [Player, Player]

/** A sound file with this many seconds of silence. */
function wave(seconds: number) {
  // The dots are gaps for the numbers written below: the size of the rest of the file, the sample
  // rate, the bytes per second and the size of the data. With one channel of 8 bits, a sample is
  // one byte, so a second takes 8,000.
  const header = Buffer.from('RIFF....WAVEfmt \x10\0\0\0\x01\0\x01\0........\x01\0\x08\0data....', 'latin1')
  for (const [at, value] of [
    [4, 36 + seconds * 8000],
    [24, 8000],
    [28, 8000],
    [40, seconds * 8000],
  ] as const)
    header.writeUInt32LE(value, at)
  // Samples of 8 bits are unsigned, so silence is the middle value 128, not 0.
  return Buffer.concat([header, Buffer.alloc(seconds * 8000, 128)])
}

let folder: string
let store: Store
let assets: StyleAssets
let kestovaSounds: KestovaSounds

beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), 'kestova-assets-'))
  const now = Date.now
  const files = createFiles({
    folder,
    url: 'http://127.0.0.1',
    now,
    // No sound has to be generated here, so files count as made at once.
    whenMade: async () => {},
    recordsWritten: async () => {},
  })
  store = createStore({ folder, now })
  const tool = createMediaTool()
  kestovaSounds = createKestovaSounds({ store, files, tool })
  const shownMedia = createShownMedia({ files, tool, turns: createMediaTurns() })
  assets = createStyleAssets({ store, files, tool, shownMedia, kestovaSounds, now })
})
afterAll(() => {
  // The store keeps its data in this folder, so it is closed before the folder goes.
  store.close()
  rmSync(folder, { recursive: true })
})

test('files are recognised by their content, not by their names', async () => {
  const page = new File(['<script>alert(1)</script>'], 'logo.png', { type: 'image/png' })
  await expect(assets.addImage(mirelle, page)).rejects.toMatchObject({ status: 415 })
  // Starts as a valid picture, so it is the size that gets it refused.
  const large = new File([PIXEL, Buffer.alloc(2 ** 20)], 'logo.gif')
  await expect(assets.addImage(mirelle, large)).rejects.toMatchObject({ status: 413 })
  // A playlist is text that names other files. Neither the ending nor the type makes it a sound.
  const list = new File(['#EXTM3U\n/etc/hostname'], 'horn.mp3', { type: 'audio/mpeg' })
  await expect(assets.addSound(mirelle, list, false)).rejects.toMatchObject({ status: 415 })
  await expect(assets.addSound(mirelle, new File([wave(32)], 'long.wav'), false)).rejects.toMatchObject({ status: 422 })
  const sound = await assets.addSound(mirelle, new File([wave(2)], 'Short one.wav'), false)
  // A precision of -2 allows a difference of less than 50 ms, since encoding can change the length
  // slightly.
  expect(sound).toMatchObject({ name: 'Short one', durationMs: expect.closeTo(2000, -2) })
})

test("a stored sound does not contain its author's name", async () => {
  // A chunk of WAV metadata that names the artist. Its size 0x12 is 18: 4 bytes for INFO, 8 for
  // the head of IART and 6 for the name with its final zero.
  const artist = Buffer.from('LIST\x12\0\0\0INFOIART\x06\0\0\0Owner\0', 'latin1')
  const { file = '' } = await assets.addSound(mirelle, new File([wave(1), artist], 'horn.wav'), true)
  expect(readFileSync(join(folder, 'files', file)).includes('Owner')).toBe(false)
})

test("others can only use a picture or sound that is shared or published, which then can't be deleted", async () => {
  const image = await assets.addImage(mirelle, new File([PIXEL], 'logo.gif'))
  expect(assets.findImage('mirelle', image.id)).toMatchObject({ width: 1, height: 1 })
  expect(assets.findImage('brandt', image.id)).toBeUndefined()
  // To another player, a private picture looks as if it didn't exist, hence 404 and not 403.
  await expect(assets.remove(brandt, image.id)).rejects.toMatchObject({ status: 404 })

  assets.usePublished('pack', [image.id])
  expect(assets.findImage('brandt', image.id)).toBeDefined()
  await expect(assets.remove(mirelle, image.id)).rejects.toMatchObject({ status: 409 })
  // The list replaces the earlier one for this template, so an empty one releases the picture and
  // the owner can delete it.
  assets.usePublished('pack', [])
  await assets.remove(mirelle, image.id)
  expect(assets.findImage('mirelle', image.id)).toBeUndefined()

  const { id: soundAssetId } = await assets.addSound(mirelle, new File([wave(1)], 'horn.wav'), false)
  expect(assets.resolveSound(brandt, { soundAssetId })).toBeUndefined()
  assets.change(mirelle, soundAssetId, { communityShared: true })
  expect(assets.resolveSound(brandt, { soundAssetId })).toMatchObject({ key: `asset:${soundAssetId}`, name: 'horn' })
})
