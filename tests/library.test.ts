/*
 * Follows one clip through the library, from a file that turns up in the clips folder to a muted
 * copy in the cloud. The steps build on each other: the trim has to be undone before the bytes are
 * compared, and the upload uses the id from the first listing. Results are checked from outside
 * too, by reading the file on disk and by probing what the service hands out.
 */
import { readFileSync, renameSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { ffmpegPath, makeClip } from '../desktop/media/test/clips.ts'
import { audioStreams, probeStreams } from '../desktop/media/tool/probe-streams.ts'
import { mediaAddress } from '../shared/media-url.ts'
import { type Kestova, startKestova } from './kestova.ts'
import { signIn } from './sign-in.ts'

/**
 * The number is the time of capture in milliseconds since 1970: 1700000000000 is
 * 2023-11-14T22:13:20Z, which the test expects as `capturedAt`.
 */
const NAME = 'kestova-clip-1700000000000.mp4'

let kestova: Kestova
beforeAll(async () => {
  kestova = await startKestova()
})
afterAll(() => kestova?.stop())

const clipFile = () => readFileSync(join(kestova.clipsFolder, NAME))
const listedClips = () => kestova.page.evaluate(() => electronAPI.media.getClips())

/**
 * Asks the service for the clip's record with the player's own token, then probes the file at its
 * address. A failed probe gives no count, so it can't pass for a muted clip with 0 sound streams.
 */
async function soundsInCloud(cloudClipId: string) {
  const { accessToken } = (await kestova.page.evaluate(() => electronAPI.readDesktopTokens())) ?? {}
  const headers = { authorization: `Bearer ${accessToken}` }
  const record = await fetch(`${kestova.serviceUrl}/api/cloud-clips/${cloudClipId}`, { headers })
  const { clipUrl } = (await record.json()) as { clipUrl: string }
  const probe = await probeStreams(ffmpegPath, clipUrl)
  return probe && audioStreams(probe).length
}

test('a clip copied into the folder appears, plays, can be trimmed and restored, and is sent muted', async () => {
  await signIn(kestova)
  const { page } = kestova
  // Not awaited yet: the listener has to be in place before the file arrives, or the change could
  // go by unheard.
  const heard = page.evaluate(() => new Promise<void>((done) => electronAPI.media.onLibraryChanged(() => done())))
  // Made outside the clips folder and then renamed into it, so that the library meets a finished
  // file and not one still being written.
  const made = makeClip(join(kestova.home, NAME), { colors: ['red', 'blue', 'lime'] })
  const bytes = readFileSync(made)
  renameSync(made, join(kestova.clipsFolder, NAME))
  await heard
  const [clip] = await listedClips()
  if (!clip) throw new Error('the clip is not listed')
  expect(clip).toMatchObject({ title: 'Untitled', capturedAt: '2023-11-14T22:13:20.000Z' })

  const playedSec = await page.evaluate(async (address) => {
    const video = document.createElement('video')
    video.src = address
    await new Promise((done) => video.addEventListener('loadeddata', done))
    video.currentTime = 2.5
    await new Promise((done) => video.addEventListener('seeked', done))
    return video.currentTime
  }, mediaAddress(clip.mediaUrl))
  expect(playedSec).toBe(2.5)

  const { id } = clip
  expect(await page.evaluate((clipId) => electronAPI.media.trimClip(clipId, 1, 2), id)).toEqual({
    ok: true,
    clipId: id,
  })
  // From second 1 to second 2 leaves 1 second; the check allows less than 0.05 either way, as a
  // cut rarely falls exactly on a frame.
  expect((await listedClips())[0]?.durationSec).toBeCloseTo(1, 1)
  expect(await page.evaluate((clipId) => electronAPI.media.revertClip(clipId), id)).toEqual({ ok: true, clipId: id })
  expect(clipFile().equals(bytes)).toBe(true)

  const sent = await page.evaluate(async (clipId) => {
    await electronAPI.media.setClipMuted(clipId, true)
    return electronAPI.media.uploadClipToCloud(clipId)
  }, id)
  expect(sent).toMatchObject({ ok: true })
  expect((await listedClips())[0]).toMatchObject({ muted: true, cloudClipId: sent.cloudClipId })
  expect(await soundsInCloud(sent.cloudClipId ?? '')).toBe(0)
})
