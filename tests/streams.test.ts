import { existsSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { newTempFolder } from '../desktop/files/test/temp-folder.ts'
import { startStreamingProgram, type StreamingProgram } from '../desktop/streams/test/streaming-program.ts'
import { callAs, signInAs } from '../standins/service/sign-in-as.ts'
import { startTwitch } from '../standins/twitch/twitch.ts'
import { passFirstVisits } from './first-visit.ts'
import { type Kestova, startKestova, until } from './kestova.ts'
import { signIn } from './sign-in.ts'

let kestova: Kestova
/**
 * Set while Kestova is being prepared, because its folders lie in the home that Kestova gets.
 */
let program: StreamingProgram
let twitch: Awaited<ReturnType<typeof startTwitch>>

beforeAll(async () => {
  // Twitch has to run first: its address and the path of its certificate go into Kestova's
  // environment.
  twitch = await startTwitch({ folder: newTempFolder('twitch') })
  kestova = await startKestova({
    environment: {
      KESTOVA_TWITCH_GRAPHQL_URL: twitch.url,
      KESTOVA_TWITCH_PLAYLIST_URL: twitch.url,
      NODE_EXTRA_CA_CERTS: twitch.certificatePath,
    },
    async prepare(home) {
      const settingsFolder = join(home, '.config')
      program = await startStreamingProgram({ folder: join(home, 'Streams'), settingsFolder, password: 'its own' })
      // A file just written would carry the present time, so both of its times are set back by 24
      // hours.
      const yesterday = new Date(Date.now() - 24 * 3600_000)
      writeFileSync(join(home, 'Streams', 'yesterday.mkv'), 'video')
      utimesSync(join(home, 'Streams', 'yesterday.mkv'), yesterday, yesterday)
    },
  })
})
afterAll(async () => {
  await program.close()
  await kestova.stop()
  twitch.close()
})

/**
 * The function given to `evaluate` runs in the page and can't see the variables of this file.
 * Values such as an id have to be handed over as its argument.
 */
const obsStatus = () => kestova.page.evaluate(() => electronAPI.obs?.status())
/**
 * Gives the first clip whose stream is ready, whichever stream that is. The first test deletes its
 * stream at the end, so that the second one can't find it here.
 */
const streamClip = () =>
  kestova.page.evaluate(async () => (await electronAPI.media.getClips()).find(({ vod }) => vod?.state === 'ready'))

/**
 * Connects the player's Twitch account without a browser: the service answers with an address, and
 * fetching it once is enough. With `manual`, `fetch` doesn't follow the redirect that may come
 * back.
 */
async function linkTwitch() {
  const session = await signInAs(kestova.serviceUrl, 'email|player-mirelle')
  const connect = 'GET /api/users/player-mirelle/integrations/twitch/connect'
  const answer = await callAs(kestova.serviceUrl, connect, session)
  const { redirectUrl } = (await answer.json()) as { redirectUrl: string }
  await fetch(redirectUrl, { redirect: 'manual' })
}

test('a stream is recorded automatically, and a part of it can be made into a clip', async () => {
  await kestova.page.evaluate(() => electronAPI.obs?.setSettings({ captureEnabled: true }))
  await until(async () => (await obsStatus())?.state === 'connected' || undefined, 'the streaming program')
  // This comes before going live, when the file laid in `prepare` is the only recording that the
  // test has put there.
  const found = () => kestova.page.evaluate(async () => (await electronAPI.vod?.foundRecordings())?.[0]?.path)
  // Each start is followed by a search, too, but only after 20 s.
  expect(await until(found, 'the recording of yesterday', 10_000)).toMatch(/yesterday\.mkv$/)

  program.goLive()
  await until(() => program.isRecording() || undefined, 'the recording')
  // Four seconds of streaming leave a margin for the check below that the stream lasts more than
  // three.
  await new Promise((streamed) => setTimeout(streamed, 4000))
  program.endStream()

  const stream = await until(streamClip, 'the stream in the library')
  expect(stream?.durationSec).toBeGreaterThan(3)
  expect(stream?.filePath).toMatch(/stream 1\.mp4$/)
  // The library holds an MP4, and the MKV of the same name must be gone from the folder of the
  // streaming program.
  expect(existsSync(join(kestova.home, 'Streams', 'stream 1.mkv'))).toBe(false)
  await kestova.seen(({ notices }) => notices.find(({ body }) => body.startsWith('Your stream is ready')))

  // The range from 1 to 3 fits, since the stream has just been found to last more than three
  // seconds.
  const trim = await kestova.page.evaluate((id) => electronAPI.media.trimClip(id, 1, 3), stream?.id ?? '')
  expect(trim).toMatchObject({ ok: true, savedCopy: true })

  const clips = await kestova.page.evaluate(
    (clipId) => electronAPI.export?.clips({ clipId, target: 'premiere', moments: 'all' }),
    stream?.id ?? '',
  )
  expect(clips).toEqual({ ok: false, reason: 'no-moments' })

  // `left` is the answer of `deleteVod`: the streams that remain, here none. The file itself must
  // be gone as well.
  const left = await kestova.page.evaluate(async () =>
    electronAPI.vod?.deleteVod((await electronAPI.vod?.list())?.[0]?.id ?? ''),
  )
  expect(left).toEqual([])
  expect(existsSync(stream?.filePath ?? '')).toBe(false)
})

test('a stream that nobody recorded comes from Twitch, and is searched for laughter if the player wants', async () => {
  const { page } = kestova
  await signIn(kestova)
  await linkTwitch()
  // With `startRecordOnLive` off, going live starts no recording, so the stream has to come from
  // Twitch.
  await kestova.page.evaluate(async () => {
    await electronAPI.obs?.setSettings({ captureEnabled: true, startRecordOnLive: false })
    await electronAPI.vod?.setSettings({ importFromTwitch: true })
  })
  await until(async () => (await obsStatus())?.state === 'connected' || undefined, 'the streaming program')
  program.goLive()
  await until(async () => (await obsStatus())?.streaming || undefined, 'the stream')
  program.endStream()

  // An import is told from a recording by its `twitchImport`. Its id is needed for the retry.
  const vodId = await until(
    () =>
      kestova.page.evaluate(async () => (await electronAPI.vod?.list())?.find(({ twitchImport }) => twitchImport)?.id),
    'the import',
  )
  await kestova.page.evaluate((id) => electronAPI.vod?.retry(id), vodId) // the next try would come in two minutes
  const imported = await until(streamClip, 'the stream in the library')
  // With 0 digits, `toBeCloseTo` accepts less than half a second of difference, so 11.6 passes and
  // 11.4 doesn't.
  expect(imported?.durationSec).toBeCloseTo(12, 0)
  // The dot behind `VODs` matches either kind of path separator.
  expect(imported?.filePath).toMatch(/VODs.Stream [\d_-]+\.mp4$/)

  await passFirstVisits(page)
  await page.goto(`http://kestova.localhost/content?clip=${imported?.id}`)
  await page.getByRole('button', { name: 'Find social moments' }).click()
  await page.getByRole('button', { name: 'In the cloud' }).click()
  const scanned = () =>
    page.evaluate(async () => {
      // The first stream is the import, as the list was empty after the first test. It is returned
      // only when its scan is done, so the wait ends with the finished result.
      const [stream] = (await electronAPI.vod?.list()) ?? []
      return stream?.socialScan?.state === 'done' ? stream : undefined
    })
  const stream = await until(scanned, 'the scan')
  expect(stream.socialScan).toMatchObject({ laughterChecked: true, segments: [stream.segments[0]?.path] })
})
