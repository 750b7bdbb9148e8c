/*
 * Checks that a capture keeps the account it was made under while another one signs in. The
 * library asks for `account` through a callback, so a test changes players by assigning to it,
 * without opening the library again. `capture` sends a small clip through the real intake, and
 * `othersCaptures` then tells which captures belong to someone other than the account of that
 * moment. Each test has a player and folders of its own, and starts the library itself.
 */
import { copyFileSync, existsSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { ScreenshotRecord } from '../../shared/records/library.ts'
import { sampleVod } from '../streams/vods/test/sample-vod.ts'
import { processCapturedClip } from './captures/capture-intake.ts'
import type { ClipLibrary } from './clip-library.ts'
import { noStreamVods, vodClipId } from './sources/vod-clips.ts'
import { createPlayer, makeClip, nameOf, type Player } from './test/library-fixture.ts'

const PIXEL = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

let account: string | undefined
let player: Player
let library: ClipLibrary
beforeEach(() => {
  account = 'first'
  player = createPlayer()
  library = player.open({ accountKey: () => account })
})
afterEach(async () => {
  await library.stop()
  player.remove()
})

async function capture(name: string) {
  // The owner can only come from `library.newCaptures`: none of the witnesses added here says who
  // plays.
  const { finalPath } = await processCapturedClip(
    {
      ...library.newCaptures,
      currentSession: () => undefined,
      currentMatch: () => undefined,
      resolveGame: async () => undefined,
      collectMoments: () => [],
      probeMicTrack: async () => undefined,
      traceClipWindow() {},
    },
    {
      stagedPath: await makeClip(join(player.folders.staging, name)),
      targetSec: 2,
      requestedAtMs: 0,
      origin: 'manual',
    },
  )
  return finalPath
}

/** The names of the captures that are another player's, as the page is told. */
async function othersCaptures() {
  const captures = [...library.getClips(), ...(await library.getScreenshots())]
  return captures.flatMap((each) => (each.ofOtherPlayer ? nameOf(each) : [])).toSorted()
}
const idOf = (path: string) => library.getClips().find(({ filePath }) => filePath === path)?.id ?? ''

test('a capture whose drive is away is listed once it is back, as its player’s', async () => {
  await library.start()
  renameSync(player.at('Videos'), player.at('away'))
  // A plain file in the folder's place makes the move fail; a folder that was merely missing could
  // be made anew.
  writeFileSync(player.at('Videos'), '')
  const waiting = await capture('late.mp4')
  expect([dirname(waiting), library.getClips()]).toEqual([player.folders.staging, []])
  rmSync(player.at('Videos'))
  renameSync(player.at('away'), player.at('Videos'))
  // The account changes before the clip is recovered, so the clip counts as another's only if its
  // owner was noted at the capture.
  account = 'second'
  await library.scan()
  await expect.poll(othersCaptures).toEqual(['late.mp4'])
  expect(existsSync(waiting)).toBe(false)
})

test('a capture stays its player’s through edits and new names, and so does what is made of it', async () => {
  await library.start()
  const clip = await capture('first.mp4')
  const shot = (await library.recordCapture({ pngBase64: PIXEL })) as ScreenshotRecord
  expect(await othersCaptures()).toEqual([])
  // The copy is made behind the library's back and still counts as the first player's. `found.mp4`
  // comes from no capture and is missing from the lists of both accounts below.
  copyFileSync(clip, player.clip('copied.mp4'))
  await makeClip(player.clip('found.mp4'), { seconds: 1 })
  await library.scan()

  account = 'second'
  await capture('second.mp4')
  expect(await othersCaptures()).toEqual([nameOf(shot), 'copied.mp4', 'first.mp4'])

  // The second player is signed in for these edits, and neither may hand the capture over.
  await library.saveSnipEdits(shot.id, { pngBase64: PIXEL, title: 'Mine now?' })
  expect(await library.trimClip(idOf(clip), 0, 1)).toMatchObject({ ok: true })
  const renamed = player.clip('renamed.mp4')
  renameSync(clip, renamed)
  renameSync(shot.filePath, join(dirname(shot.filePath), 'renamed.png'))
  await library.scan()
  // The sections become a new clip under a generated name, the `kestova-clip-` entry below. It
  // takes its owner from its source, not from the account that cuts it.
  expect(await library.trimClipSections(idOf(renamed), [{ startSec: 0, endSec: 0.5 }])).toMatchObject({ ok: true })
  const stayed = ['copied.mp4', expect.stringMatching(/^kestova-clip-/), 'renamed.mp4', 'renamed.png']
  expect(await othersCaptures()).toEqual(stayed)
  account = 'first'
  expect(await othersCaptures()).toEqual(['second.mp4'])
})

test('a clip cut out of a stream is that of the player who streamed', async () => {
  const path = await makeClip(player.at('VODs', 'stream.mp4'))
  const segment = { path, t0Ms: 0, endedMs: null, container: 'mp4' as const, durationSec: 2, sizeBytes: 10 }
  const vod = sampleVod({ segments: [segment], accountKey: 'first' })
  // Takes the place of the library from `beforeEach`, which was never started here, so `afterEach`
  // stops this one.
  library = player.open({ accountKey: () => account, vods: { ...noStreamVods, list: () => [vod] } })
  await library.start()
  account = 'second'
  await library.trimClip(vodClipId(vod), 0, 1)
  expect(await othersCaptures()).toHaveLength(1)
})
