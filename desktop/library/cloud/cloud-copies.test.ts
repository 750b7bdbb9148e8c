/*
 * Runs the library against a service started for this run and compares, mostly by SHA-256, the
 * bytes that the cloud hands out with those on the player's disk. Two sample clips are rendered
 * once and copied where a test needs them, while the service is reset and the player is new for
 * each test. The tests delay, refuse or cut off single routes, then look at the recorded requests,
 * the clip list and the stored files. Uploads that follow an edit have no promise to await, so
 * their end is polled for.
 */
import { createHash } from 'node:crypto'
import { closeSync, copyFileSync, mkdirSync, openSync, readFileSync, writeFileSync, writeSync } from 'node:fs'
import { dirname } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { startSignedInService, type SignedInService } from '../../../tests/signed-in-service.ts'
import { audioStreams, probeStreams } from '../../media/tool/probe-streams.ts'
import type { ClipLibrary } from '../clip-library.ts'
import { createPlayer, ffmpeg, makeClip, type Player } from '../test/library-fixture.ts'
import { edits } from '../test/sample-edits.ts'

const NAME = 'kestova-clip-1700000000000.mp4'
/**
 * Shared by the whole run and removed at its end, unlike the player, so tests copy from it and
 * leave its files as they are.
 */
const samples = createPlayer()
let cloud: SignedInService
let player: Player
let library: ClipLibrary

beforeAll(async () => {
  cloud = await startSignedInService()
  // The two samples differ in length and so in their bytes, which lets a hash tell which of them
  // was sent.
  await Promise.all([makeClip(samples.at('clip.mp4')), makeClip(samples.at('burned.mp4'), { seconds: 1 })])
})
beforeEach(async () => {
  await cloud.reset()
  player = createPlayer()
  // Not started yet, so a test can first put its clips in place. A test that needs other options
  // stops this library and assigns a new one, which the cleanup then stops instead.
  library = player.open({ service: cloud.api, onUploadProgress: cloud.onUploadProgress })
})
afterEach(async () => {
  await library.stop()
  player.remove()
})
afterAll(async () => {
  await cloud.stop()
  samples.remove()
})

/**
 * Puts the clip on disk before the library starts, so that it is there when the library first
 * looks for clips.
 */
async function listed() {
  mkdirSync(dirname(player.clip(NAME)), { recursive: true })
  copyFileSync(samples.at('clip.mp4'), player.clip(NAME))
  await library.start()
  const clip = library.getClips()[0]
  if (!clip) throw new Error('the clip is not listed')
  return clip
}
/**
 * Reads the list anew on each call, since a clip object obtained before an edit may no longer be
 * up to date.
 */
const current = () => library.getClips()[0]
const hashOf = (bytes: Uint8Array) => createHash('sha256').update(bytes).digest('hex')
const download = async (url: string) => Buffer.from(await (await fetch(url)).arrayBuffer())
const sentHash = async (cloudClipId = '') => hashOf(await download((await cloud.clip(cloudClipId)).clipUrl))
/**
 * Hashes the file as it is at the moment of the call, so an edit has to be awaited before this is
 * compared.
 */
const localHash = () => hashOf(readFileSync(player.clip(NAME)))

/**
 * If the download can't be probed, the result is not 0, so a broken file can't pass for a silent
 * one.
 */
async function soundsOf(bytes: Buffer) {
  writeFileSync(player.at('sent.mp4'), bytes)
  const probe = await probeStreams(ffmpeg, player.at('sent.mp4'))
  return probe && audioStreams(probe).length
}

test('a clip of a kind without a type of its own goes up as plain bytes', async () => {
  const path = player.clip('kestova-clip-1700000000001.mkv')
  await makeClip(path, { seconds: 1 })
  await library.start()
  const { id = '', durationSec } = current() ?? {}
  // One decimal place allows a difference of less than 0.05 seconds, as a container's duration is
  // rarely exact.
  expect(durationSec).toBeCloseTo(1, 1)
  const { cloudClipId, ok } = await library.transfers.uploadClipToCloud(id)
  expect(ok).toBe(true)
  const announced = (await cloud.requests()).find(({ route }) => route.endsWith('/presign'))
  expect(announced?.body?.['contentType']).toBe('application/octet-stream')
  expect(await sentHash(cloudClipId)).toBe(hashOf(readFileSync(path)))
  expect(await library.transfers.uploadClip(path, 'Look')).toMatchObject({ ok: true, status: 201 })
  const { uploadId = '' } = await library.transfers.stageClipUpload(id)
  expect(await library.transfers.publishStagedClip(uploadId, 'Look')).toMatchObject({ ok: true, status: 201 })
})

test('a clip goes into the cloud once, and its trim takes its place there', async () => {
  const { id } = await listed()
  // Both calls are made before either has an answer. The second must get the very same result
  // object, not merely an equal one, and the request list below shows a single upload.
  const [first, second] = await Promise.all([
    library.transfers.uploadClipToCloud(id),
    library.transfers.uploadClipToCloud(id),
  ])
  expect(first).toMatchObject({ ok: true, cloudClipId: expect.any(String) as string })
  expect(second).toBe(first)
  const requests = (await cloud.requests()).filter(({ route }) => /presign|commit|PUT/.test(route))
  expect(requests.map(({ route }) => route)).toEqual([
    'POST /api/cloud-clips/presign',
    'PUT /storage/:file*',
    'PUT /storage/:file*', // the poster
    'POST /api/cloud-clips/commit',
  ])
  // The hash announced before the transfer has to be that of the bytes which then arrived.
  expect(requests[0]?.body?.['contentHash']).toBe(await sentHash(first.cloudClipId))
  expect(cloud.progress.at(-1)).toEqual({ clipId: id, sent: current()?.fileSize, total: current()?.fileSize })

  await library.trimClip(id, 0, 1)
  // The trim makes the copy stale, and the library sends the new file by itself. The mark
  // disappears when that upload is done, and the copy keeps its id.
  await vi.waitFor(() => expect(current()).not.toHaveProperty('cloudStale'))
  expect(current()?.cloudClipId).toBe(first.cloudClipId)
  expect(await sentHash(first.cloudClipId)).toBe(localHash())
})

test('an edit made while the copy is on its way is sent after it', async () => {
  const { id } = await listed()
  const { cloudClipId } = await library.transfers.uploadClipToCloud(id)
  // Holds the copy of the first trim at its commit for 1.5 seconds, so that the second trim falls
  // into a running upload. The copy must end up with the bytes of the second.
  await cloud.disturb('POST /api/cloud-clips/commit', { delayMs: 1500 })
  await library.trimClip(id, 0, 1.5)
  await library.trimClip(id, 0, 1)
  await vi.waitFor(() => expect(current()).not.toHaveProperty('cloudStale'))
  expect(await sentHash(cloudClipId)).toBe(localHash())
})

test('a clip waits for the camera that is being drawn into it', async () => {
  const clip = await listed()
  copyFileSync(samples.at('burned.mp4'), player.at('burned.mp4'))
  // Marks the clip's file as being worked on, which makes a transfer wait before it settles on
  // what to send.
  const burn = library.processing.begin('facecam', { filePath: clip.filePath })
  const sending = library.transfers.uploadClipToCloud(clip.id)
  await edits.cameraBurn.run(library, clip, player)
  // The burn has already run, yet nothing may be announced until the job is reported as ended.
  // Ending it wakes the waiting transfer, which then looks at the clip again.
  expect(await cloud.requests()).not.toContainEqual(expect.objectContaining({ route: 'POST /api/cloud-clips/presign' }))
  library.processing.end(burn)
  expect(await sentHash((await sending).cloudClipId)).toBe(hashOf(readFileSync(samples.at('burned.mp4'))))
})

test('a muted clip leaves without its sound, as a copy and as a post', async () => {
  const { id, filePath } = await listed()
  // Copies and posts both pass through the same transfer code, which sends a silent copy in place
  // of a muted clip's file. Both ways out are therefore checked for audio streams.
  await library.setClipMuted(id, true)
  const { cloudClipId = '' } = await library.transfers.uploadClipToCloud(id)
  expect(await soundsOf(await download((await cloud.clip(cloudClipId)).clipUrl))).toBe(0)

  expect(await library.transfers.uploadClip(filePath, 'Quiet', 'Muted')).toMatchObject({ ok: true, status: 201 })
  const { items } = await cloud.call<{ items: { post: { title: string; media: { mediaLink: string }[] } }[] }>(
    'GET',
    '/api/feed',
  )
  const post = items.find((item) => item.post.title === 'Muted')?.post
  expect(await soundsOf(await download(post?.media[0]?.mediaLink ?? ''))).toBe(0)
})

// The phase in the answer names the step that failed. Each disturbance hits one request, so the
// second try meets an undisturbed service.
test.each([
  ['an upload that breaks off', 'PUT /storage/:file*', { cutOff: true }, { status: 0, phase: 'transfer' }],
  ['an address that has expired', 'PUT /storage/:file*', { status: 403 }, { status: 403, phase: 'transfer' }],
  ['a full library', 'POST /api/cloud-clips/presign', { status: 507 }, { status: 507, phase: 'presign' }],
  ['a commit that fails', 'POST /api/cloud-clips/commit', { status: 500 }, { status: 500, phase: 'commit' }],
])('%s is answered, and the next try works', async (_, route, how, answer) => {
  const { id } = await listed()
  await cloud.disturb(route, how)
  expect(await library.transfers.uploadClipToCloud(id)).toMatchObject({ ok: false, ...answer })
  // A failed upload must not leave a link, or the clip would look as if it were in the cloud.
  expect(current()).not.toHaveProperty('cloudClipId')
  expect(await library.transfers.uploadClipToCloud(id)).toMatchObject({ ok: true })
})

test('a clip whose arrival was never confirmed is in the cloud once', async () => {
  const { id } = await listed()
  // Counted beforehand because the service may hold clips of its own after a reset. One more than
  // that proves that repeating the commit made no second record.
  const before = (await cloud.clips()).length
  await cloud.disturb('POST /api/cloud-clips/commit', { cutOff: true })
  const { cloudClipId } = await library.transfers.uploadClipToCloud(id)
  expect([await sentHash(cloudClipId), (await cloud.clips()).length]).toEqual([localHash(), before + 1])
})

test('a busy service is asked again', async () => {
  const { id } = await listed()
  // Two refusals in a row, so the third request is the first to get through, all within one call
  // of the upload.
  await cloud.disturb('POST /api/cloud-clips/presign', { status: 429, times: 2 })
  expect(await library.transfers.uploadClipToCloud(id)).toMatchObject({ ok: true })
})

test('a copy that the service has lost is forgotten, and found again by its bytes', async () => {
  const { id } = await listed()
  const { cloudClipId = '' } = await library.transfers.uploadClipToCloud(id)
  // Deleted behind the library's back, so the clip keeps its link until the library asks the
  // service. "checked" tells a confirmed absence from a question that went unanswered.
  await cloud.call('DELETE', `/api/cloud-clips/${cloudClipId}`)
  expect(await library.transfers.findCloudCopy(id)).toEqual({ cloudClipId: null, checked: true })
  expect(current()).not.toHaveProperty('cloudClipId')

  const { cloudClipId: next } = await library.transfers.uploadClipToCloud(id)
  // Removes the link alone and leaves the copy in the cloud. The refused search then finds
  // nothing, and the new session has to set off another, which recognises the copy.
  await library.transfers.forgetCloudCopy(id)
  await cloud.disturb('GET /api/cloud-clips', { status: 401 })
  await library.scan() // as after a new installation, with a token that has run out
  await library.transfers.awaitCloudHeal()
  expect(current()).not.toHaveProperty('cloudClipId')
  await library.sessionAvailable()
  await library.transfers.awaitCloudHeal()
  expect(current()?.cloudClipId).toBe(next)
})

test('the cloud library is searched for copies again only when a clip is new', async () => {
  await listed()
  // Waits for a running search first, as its request might otherwise be counted too late. The
  // expected counts are 1 after the start, 1 after a scan without news and 2 once a new file has
  // appeared.
  const countSearches = async () => {
    await library.transfers.awaitCloudHeal()
    return (await cloud.requests()).filter(({ route }) => route === 'GET /api/cloud-clips').length
  }
  expect(await countSearches()).toBe(1)
  await library.scan()
  expect(await countSearches()).toBe(1)
  copyFileSync(samples.at('burned.mp4'), player.clip('kestova-clip-1700000000001.mp4'))
  await library.scan()
  expect(await countSearches()).toBe(2)
})

test('a clip trimmed while nobody is signed in keeps its copy, which follows, though another file has its old bytes', async () => {
  let account: string | undefined = 'player-one'
  await library.stop()
  // The key is read through a function, so assigning the variable is enough to sign the player out
  // and in again.
  library = player.open({ service: cloud.api, accountKey: () => account })
  const { id } = await listed()
  // A second file with the same bytes. After the trim it is the one that matches the cloud copy,
  // so a search by bytes alone would link the wrong clip.
  copyFileSync(player.clip(NAME), player.clip('kestova-clip-1600000000000.mp4'))
  await cloud.disturb('GET /api/cloud-clips', { status: 500 }) // so that copies are looked for after the sign-in
  await library.scan()
  await library.transfers.awaitCloudHeal()
  const { cloudClipId } = await library.transfers.uploadClipToCloud(id)
  const linkedClips = () =>
    library.getClips().flatMap((clip) => (clip.cloudClipId ? [[clip.id, clip.cloudClipId]] : []))
  account = undefined
  // The links belong to the account, so none are shown while nobody is signed in.
  expect(linkedClips()).toEqual([])
  await library.trimClip(id, 0, 1)
  account = 'player-one'
  await library.sessionAvailable()
  await library.transfers.awaitCloudHeal()
  expect(linkedClips()).toEqual([[id, cloudClipId]])
  await vi.waitFor(async () => expect(await sentHash(cloudClipId)).toBe(localHash()))
})

test('what is published is the clip as it is then, without waiting for its new copy', async () => {
  const { id } = await listed()
  const { cloudClipId } = await library.transfers.uploadClipToCloud(id)
  async function publish(title: string) {
    const { uploadId = '' } = await library.transfers.stageClipUpload(id)
    // Trimmed after its file was sent ahead, so publishing has to notice the new version, drop the
    // staged upload and send the file again.
    if (title === 'Trimmed') await library.trimClip(id, 0, 1)
    const answer = await library.transfers.publishStagedClip(uploadId, '', title, 70_000, { gameName: 'Halo' })
    expect(answer).toMatchObject({ ok: true, postId: expect.any(String) as string })
    return (await cloud.requests()).findLast(({ route }) => route.endsWith('/publish'))?.body
  }
  // The 70,000 seconds passed in arrive as 36,000, so too late a poster time is capped on its way
  // to the service.
  const details = { posterSeconds: 36_000, gameName: 'Halo' }
  expect(await publish('Whole')).toEqual({ ...details, title: 'Whole', cloudClipId })
  // Keeps the trimmed clip's new copy from being finished, so a publish that waited for it would
  // not end in time. The post then names no cloud clip, because the existing copy still has the
  // old bytes.
  await cloud.disturb('POST /api/cloud-clips/commit', { delayMs: 60_000 })
  expect(await publish('Trimmed')).toEqual({ ...details, title: 'Trimmed' })
  await cloud.calm()
  const posts = await cloud.call<{ content: { postId: string; media: { mediaLink: string }[] }[] }>(
    'GET',
    '/api/posts/by-user/player-mirelle',
  )
  expect(hashOf(await download(posts.content[0]?.media[0]?.mediaLink ?? ''))).toBe(localHash())
  const { postId } = posts.content[0] ?? {}
  // The connection between post and copy is made later, once the copy has caught up, and so it is
  // polled for.
  await vi.waitFor(async () => expect((await cloud.clip(cloudClipId ?? '')).postId).toBe(postId))
})

test('a clip that is trimmed while it is saved arrives trimmed', async () => {
  const { id } = await listed()
  await cloud.disturb('PUT /storage/:file*', { delayMs: 60_000 })
  const saving = library.transfers.uploadClipToCloud(id)
  // The trim must come after the transfer has begun, or the clip would simply be sent trimmed from
  // the start. The held request is then abandoned and the upload starts over within the same
  // promise.
  await vi.waitFor(async () => {
    expect((await cloud.requests()).some(({ route }) => route.startsWith('PUT'))).toBe(true)
  })
  await library.trimClip(id, 0, 1)
  await cloud.calm()
  const { ok, cloudClipId } = await saving
  expect([ok, await sentHash(cloudClipId)]).toEqual([true, localHash()])
  expect(current()).not.toHaveProperty('cloudStale')
})

test('a clip that another program is still writing is sent once it is whole', async () => {
  const { id } = await listed()
  const film = readFileSync(player.clip(NAME))
  // Opening with "w" empties the file at once. The handle stays open between the two halves, which
  // is how the library can tell that the clip is unfinished.
  const writer = openSync(player.clip(NAME), 'w')
  writeSync(writer, film.subarray(0, film.length / 2))
  const saving = library.transfers.uploadClipToCloud(id)
  await wait(500)
  writeSync(writer, film.subarray(film.length / 2))
  closeSync(writer)
  const { ok, cloudClipId } = await saving
  // Compared with the bytes read before the file was emptied, so half a film would be noticed.
  expect([ok, await sentHash(cloudClipId)]).toEqual([true, hashOf(film)])
})

test('a token that runs out while a clip is sent costs nothing of what was sent', async () => {
  await library.stop()
  // Renewing hands back a token that the service accepts, so a single 401 can be overcome.
  library = player.open({ service: cloud.apiWith({ renewed: async () => cloud.token }) })
  const { id } = await listed()
  await cloud.disturb('POST /api/cloud-clips/commit', { status: 401 })
  expect(await library.transfers.uploadClipToCloud(id)).toMatchObject({ ok: true })
  const routes = (await cloud.requests()).map(({ route, status }) => `${route} ${status}`)
  // One presign and two commits: only the refused step is repeated, without announcing the clip
  // anew.
  expect(routes.filter((route) => /presign|commit/.test(route))).toEqual([
    'POST /api/cloud-clips/presign 200',
    'POST /api/cloud-clips/commit 401',
    'POST /api/cloud-clips/commit 201',
  ])
})

test('a clip on its way never ends in the cloud of whoever signs in next', async () => {
  const session = new AbortController()
  await library.stop()
  library = player.open({ service: cloud.apiWith({ session: () => session.signal }) })
  const { id } = await listed()
  // The refusal makes the upload pause before asking again, which leaves time to end the session
  // while it is under way.
  await cloud.disturb('POST /api/cloud-clips/presign', { status: 429 })
  const saving = library.transfers.uploadClipToCloud(id)
  await vi.waitFor(async () => expect(await cloud.requests()).not.toEqual([]))
  session.abort() // the tokens that follow are another player's
  expect(await saving).toMatchObject({ ok: false, message: 'aborted' })
  // The clip was never named, so it would have gone up without a title. An untitled clip in the
  // cloud would show that the upload went on after the sign-out.
  expect((await cloud.clips()).some(({ title }) => !title)).toBe(false)
})
