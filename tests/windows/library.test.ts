/*
 * Checks what can be done with clips in the library when their paths are long and full of unusual
 * characters: listing, trimming, restoring, captions and the way through the cloud. All tests
 * share one program and put their clips into its folder under different names. They ask the
 * program through its bridge and then look at the files themselves from this machine's side.
 */
import { readdirSync, readFileSync, renameSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { colorAt, makeClip } from '../../desktop/media/test/clips.ts'
import { captions } from '../../shared/bridge/captions.ts'
import { media } from '../../shared/bridge/media.ts'
import { settings } from '../../shared/bridge/settings.ts'
import { signIn } from '../../shared/bridge/sign-in.ts'
import { signInAs } from '../../standins/service/sign-in-as.ts'
import { fromWindows, holdOpen } from './wine.ts'
import { startOnWindows, type WindowsKestova } from './windows-kestova.ts'

/** The paths below this folder are longer than the 260 characters that Windows once allowed. */
const DEEP = `Jürgen's ゲーム, 100% ${'x'.repeat(200)}`
/** How long the program may take to notice something on a busy machine. */
const PATIENCE_MS = 60_000

let kestova: WindowsKestova
beforeAll(async () => {
  kestova = await startOnWindows({ player: DEEP })
})
afterAll(() => kestova?.stop())

const clipsFolder = () => join(kestova.home, 'Videos', 'Kestova', 'Clips')
/**
 * Waits for the clip with this id, which may be missing from the list for a while after a restart.
 */
const listed = (id: string) =>
  vi.waitUntil(async () => (await kestova.ask(media.getClips)).find((clip) => clip.id === id), PATIENCE_MS)

/** Moves a clip of three seconds into the folder and waits until it is listed. */
async function dropClip(name: string) {
  // The clip is made outside the watched folder and then renamed into it, so the program never
  // meets a half-written file.
  const made = makeClip(join(kestova.home, name), { colors: ['red', 'blue', 'lime'] })
  const path = join(clipsFolder(), name)
  const bytes = readFileSync(made)
  await vi.waitFor(() => renameSync(made, path)) // the folder is only created when the program starts
  const clip = await vi.waitUntil(
    async () => (await kestova.ask(media.getClips)).find(({ filePath }) => filePath.endsWith(name)),
    PATIENCE_MS,
  )
  return { ...clip, path, isAsBefore: () => readFileSync(path).equals(bytes) }
}

test('a clip copied into the folder is listed, trimmed, restored, and still there after a restart', async () => {
  const { id, isAsBefore, ...clip } = await dropClip('kestova-clip-1700000000000.mp4')
  // The number in the file name is read as milliseconds since 1970 and gives exactly this time,
  // not the time at which the file was made.
  expect(clip).toMatchObject({ title: 'Untitled', capturedAt: '2023-11-14T22:13:20.000Z' })
  expect(await kestova.ask(media.getTrimFilmstrip, id)).toMatch(/^data:image/)
  expect(await kestova.ask(media.trimClip, id, 1, 2)).toEqual({ ok: true, clipId: id })
  // Cutting from second 1 to second 2 leaves one second, and the check allows less than 0.05 of
  // difference.
  expect((await listed(id)).durationSec).toBeCloseTo(1, 1)
  expect(await kestova.ask(media.revertClip, id)).toEqual({ ok: true, clipId: id })
  // Restoring has to bring back the very same bytes, not just a film of the same length.
  expect(isAsBefore()).toBe(true)

  await kestova.ask(media.setClipTitle, id, 'The last second')
  await kestova.ask(settings.setClipLength, 60)
  // The title and the clip length must come from storage after this, as the program has started
  // anew.
  await kestova.restart()
  expect((await listed(id)).title).toBe('The last second')
  expect(await kestova.ask(settings.getClipLength)).toBe(60)
})

test('a clip that another program holds open stays unchanged, and can be edited afterwards', async () => {
  const { id, path, isAsBefore } = await dropClip('kestova-clip-1700000060000.mp4')
  // While another program has the file open, Windows does not let it be replaced. The trim must
  // then report this and leave the original whole. The same trim is tried again after letting go,
  // to show that the failure left nothing in the way.
  const letGo = await holdOpen(path)
  expect(await kestova.ask(media.trimClip, id, 1, 2)).toEqual({ ok: false, message: 'could not replace original' })
  expect(isAsBefore()).toBe(true)
  await letGo()
  expect(await kestova.ask(media.trimClip, id, 1, 2)).toEqual({ ok: true, clipId: id })
})

test('captions are drawn into a clip', async () => {
  const { id } = await dropClip('kestova-clip-1700000180000.mp4')
  expect(await kestova.ask(captions.prepareCaptions, id)).toBe(true)
  await kestova.ask(captions.updateCaptions, { clipId: id, cues: [{ startSec: 1, endSec: 2, text: 'HHHHHHH' }] })
  const burned = await kestova.ask(captions.burn, { clipId: id, replace: false })
  const output = burned.ok ? fromWindows(burned.output) : burned.reason
  // Covers 100 columns from x 110 and 40 rows from y 130, where the letters are expected. Index
  // 250, for example, is column 160 in the third row.
  const places = Array.from({ length: 100 * 40 }, (_, index) => [110 + (index % 100), 130 + index / 100] as const)
  const hasLetters = (sec: number) => places.some(([x, y]) => colorAt(output, sec, x, y) === 'white')
  // The caption runs from second 1 to second 2, so white may be found at 1.5 but neither before
  // nor after. The clip's own colours are red, blue and lime, so white can only come from the
  // letters.
  expect([0.5, 1.5, 2.5].map(hasLetters)).toEqual([false, true, false])
})

test('a clip is downloaded from the cloud, whatever its name is', async () => {
  const { access_token: accessToken, refresh_token: refreshToken } = await signInAs(
    kestova.serviceUrl,
    'email|player-mirelle',
  )
  await kestova.ask(signIn.storeDesktopTokens, { accessToken, refreshToken })
  const { id } = await dropClip('kestova-clip-1700000120000.mp4')
  // Brings together what Windows refuses in a file name: the reserved name NUL, which is taken
  // even with an ending, forbidden signs and a control character.
  await kestova.ask(media.setClipTitle, id, 'NUL.1: "what?" <\u0007>|*')
  const { cloudClipId = '' } = await kestova.ask(media.uploadClipToCloud, id)
  // The local clip goes first, so the file found in the folder afterwards can only be the
  // download.
  expect(await kestova.ask(media.deleteClip, id)).toBe(true)

  const [download] = await kestova.ask(media.downloadCloudClips, [cloudClipId])
  expect(download).toMatchObject({ cloudClipId, ok: true })
  // The reserved name is broken up by an underscore, and the forbidden signs are gone, while the
  // readable words remain.
  expect(readdirSync(clipsFolder())).toContainEqual(expect.stringMatching(/^NUL_\.1 what - .*\.mp4$/))
})
