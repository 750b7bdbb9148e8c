import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { DELETED_VIDEO, RESTRICTED_VIDEO, startTwitch, UNFINISHED_VIDEO } from '../../../standins/twitch/twitch.ts'
import { newTempFolder } from '../../files/test/temp-folder.ts'
import { readDuration } from '../../media/clips/video-duration.ts'
import { ffmpegPath } from '../../media/test/clips.ts'
import { downloadHlsVideo } from './download-video.ts'
import { readMediaPlaylist } from './playlists.ts'
import { resolveTwitchVideo } from './twitch-video.ts'

const folder = newTempFolder('twitch')
let twitch: Awaited<ReturnType<typeof startTwitch>>

beforeAll(async () => {
  process.env['NODE_TLS_REJECT_UNAUTHORIZED'] = '0' // nobody vouches for the stand-in
  twitch = await startTwitch({ folder })
})
afterAll(() => twitch.close())

const resolve = (videoId: string) =>
  resolveTwitchVideo({ graphqlUrl: twitch.url, playlistUrl: twitch.url, clientId: 'any' }, videoId)
const download = (
  playlistUrl: string,
  totalSec: number,
  { signal = new AbortController().signal, bitsPerSec = 0 } = {},
) => {
  const shares: number[] = []
  // The file is named after the wanted length, so downloads in one test need different lengths to
  // stay apart: 12, 60, 13 and 14.
  const output = join(folder, `${totalSec}.mp4`)
  const done = downloadHlsVideo({
    ffmpegPath,
    playlistUrl,
    output,
    totalSec,
    bitsPerSec,
    signal,
    // Kept in order, so the last entry shows how far the download got.
    onProgress: (share) => shares.push(share),
  })
  return { done, output, shares }
}

test('a past broadcast comes over whole, in its best picture', async () => {
  const { variantUrl, totalSec = 0, mutedSec } = await resolve('1234567890')
  expect([totalSec, mutedSec]).toEqual([12, 0])
  const { done, output, shares } = download(variantUrl, totalSec)
  await done
  expect(await readDuration(output)).toBeCloseTo(12, 0)
  expect(shares.at(-1)).toBeCloseTo(1, 1)

  // The video lasts 12 s, so asking for 60 must count as incomplete.
  const short = download(variantUrl, 60)
  await expect(short.done).rejects.toThrow('of 60 s')
  // The signal is aborted before the download begins.
  const stopped = download(variantUrl, 13, { signal: AbortSignal.abort() })
  await expect(stopped.done).rejects.toThrow('cancelled')
  // A rate that no disk has room for, even for 14 seconds.
  const tooLarge = download(variantUrl, 14, { bitsPerSec: 1e18 })
  await expect(tooLarge.done).rejects.toThrow('no room')
  // None of the three failures may leave the finished file or its `.part` behind.
  expect([short, stopped, tooLarge].flatMap((each) => [each.output, `${each.output}.part`]).filter(existsSync)).toEqual(
    [],
  )
})

test.each([
  [RESTRICTED_VIDEO, 'forbidden'],
  [DELETED_VIDEO, 'gone'],
  [UNFINISHED_VIDEO, 'not-ready'],
])('video %s is %s', async (videoId, reason) => {
  await expect(resolve(videoId)).rejects.toMatchObject({ reason })
})

test('a playlist tells its length and what Twitch has silenced', () => {
  const lines = ['#EXTINF:10.000,', '1.ts', '#EXTINF:9.5,', '2-muted.ts', '#EXT-X-ENDLIST']
  // 10 and 9.5 add up to 19.5; the silenced piece of 9.5 s is told as 10.
  expect(readMediaPlaylist(lines.join('\r\n'))).toEqual({ ended: true, totalSec: 19.5, mutedSec: 10 })
  // A stated total wins over the sum of the pieces. This text also uses bare line feeds, where the
  // one above has carriage returns too.
  const told = readMediaPlaylist(['#EXT-X-TWITCH-TOTAL-SECS:20.25', ...lines].join('\n'))
  expect(told.totalSec).toBe(20.25)
})
