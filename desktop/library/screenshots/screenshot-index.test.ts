/*
 * Runs the screenshot index against real files in a folder that each test gets anew. The tests
 * cover names, moved and absent folders, pictures the index did not take itself, and replaced
 * images. The pictures are bare PNG headers without image data, which is enough because the index
 * reads nothing but the dimensions from them.
 */
import { mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createPlayer, type Player } from '../test/library-fixture.ts'
import { createScreenshotIndex, type ScreenshotIndex } from './screenshot-index.ts'

const HEADER = Buffer.from('89504e470d0a1a0a0000000d49484452', 'hex')
/**
 * Width and height follow the 16 bytes of HEADER, so they lie at offsets 16 and 20, where pngSize
 * reads them.
 */
const png = (width: number, height: number) => {
  const size = Buffer.alloc(8)
  size.writeUInt32BE(width, 0)
  size.writeUInt32BE(height, 4)
  return Buffer.concat([HEADER, size])
}

let player: Player
let index: ScreenshotIndex
let folder: string
beforeEach(() => {
  player = createPlayer()
  folder = player.folders.screenshots
  index = createScreenshotIndex({ userData: player.at('userData'), accountKey: () => undefined })
})
afterEach(() => player.remove())

/**
 * Months count from 0, so 3 is April. The time is fixed, which makes two saves compete for the
 * same file name.
 */
const save = (game = 'Halo: Infinite?') =>
  index.save({ pngBase64: png(640, 360).toString('base64'), game, folder, capturedAt: new Date(2026, 3, 30, 21, 5, 9) })

test('screenshots of one second get names of their own', async () => {
  const names = [(await save())?.filePath, (await save())?.filePath]
  expect(names).toEqual(
    ['Halo Infinite_2026-04-30_21-05-09.png', 'Halo Infinite_2026-04-30_21-05-09-2.png'].map((name) =>
      join(folder, name),
    ),
  )
  expect(await index.list(folder)).toMatchObject([
    { width: 640, height: 360 },
    { width: 640, height: 360 },
  ])
  expect(index.count()).toBe(2)
})

test('neither an absent drive nor a move costs a title, even when an empty folder stands in for the drive', async () => {
  const shot = await save()
  await index.setTitle(shot?.id ?? '', ' My title ')
  renameSync(folder, `${folder}-away`)
  expect(await index.list(folder)).toEqual([])
  mkdirSync(folder)
  // The record's file is missing and the folder offers none of that name, so the record stays
  // where it is, unlisted.
  expect(await index.list(folder)).toEqual([])
  rmSync(folder, { recursive: true })
  renameSync(`${folder}-away`, folder)
  expect(await index.list(folder)).toMatchObject([{ title: 'My title' }])
  renameSync(folder, `${folder}-moved`)
  // Both calls work out the same move before either has changed the records. The second must not
  // drop the record that the first has already moved.
  const lists = await Promise.all([index.list(`${folder}-moved`), index.list(`${folder}-moved`)])
  expect(lists).toMatchObject([[{ title: 'My title' }], [{ title: 'My title' }]])
})

test('a picture copied into the folder is listed, but does not count as taken', async () => {
  mkdirSync(folder, { recursive: true })
  writeFileSync(join(folder, 'found.PNG'), png(10, 20))
  writeFileSync(join(folder, 'broken.png'), 'no picture')
  // Sorted by width, as the two files are written too close together for their times to give a
  // firm order.
  const found = (await index.list(folder)).toSorted((a, b) => b.width - a.width)
  expect(found).toMatchObject([
    { game: 'Unknown', width: 10, height: 20 },
    { width: 0, height: 0 },
  ])
  const id = found[0]?.id ?? ''
  expect(await index.pickGame(id, 'My_Game')).toMatchObject({ screenshot: { game: 'My_Game' } })
  expect(await index.suggestGame(id, 'Other')).toBeUndefined()
  // Picking a game must not turn a found picture into a taken one.
  expect(index.count()).toBe(0)
})

test('a new picture gets a new address; what is no picture changes nothing', async () => {
  const shot = await save()
  const id = shot?.id ?? ''
  await index.replaceImage(id, png(1, 1).toString('base64'))
  expect(await index.replaceImage(id, png(2, 3).toString('base64'))).toMatchObject({ width: 2, height: 3 })
  // The number before the dash is rev, which is 2 after two replacements.
  expect(index.find(id)?.mediaUrl).toMatch(/\?v=2-/)
  expect(await index.replaceImage(id, 'bm8gcGljdHVyZQ==')).toBeUndefined()
  expect(readFileSync(shot?.filePath ?? '').equals(png(2, 3))).toBe(true)
})
