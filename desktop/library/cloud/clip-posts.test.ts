/*
 * Takes a clip from staging its file to publishing its post, against a service started for this
 * run. A fresh player with one clip is set up for each test, and the library's service calls go
 * through a wrapper that can swallow the answer to a publish. The helpers stage that clip and
 * count its posts in the feed, so that a test can compare what the library answers with what the
 * service holds.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import { startSignedInService, type SignedInService } from '../../../tests/signed-in-service.ts'
import { failed, type ServiceApi } from '../../service/service-api.ts'
import type { ClipLibrary } from '../clip-library.ts'
import { createPlayer, makeClip, type Player } from '../test/library-fixture.ts'

let cloud: SignedInService
let player: Player
let library: ClipLibrary
/** So many times the service publishes, and its answer never arrives. */
let lostAnswers = 0

beforeAll(async () => (cloud = await startSignedInService()))
beforeEach(async () => {
  await cloud.reset()
  lostAnswers = 0
  player = createPlayer()
  // The real call comes first, so the post exists by the time its answer is replaced with a
  // failure. The counter goes down on publish calls alone, as the name is compared before it.
  const call: ServiceApi['call'] = async (name, question, options) => {
    const answer = await cloud.api.call(name, question, options)
    return name === PUBLISH && lostAnswers-- > 0 ? failed('socket hang up') : answer
  }
  library = player.open({ service: { ...cloud.api, call }, onUploadProgress: cloud.onUploadProgress })
  await makeClip(player.clip('kestova-clip-1700000000000.mp4'))
  await library.start()
})
afterEach(async () => {
  await library.stop()
  player.remove()
})
afterAll(() => cloud.stop())

const PUBLISH = 'POST /api/posts/clip/staged/:uploadId/publish'

async function stage() {
  const id = library.getClips()[0]?.id ?? ''
  const { uploadId = '' } = await library.transfers.stageClipUpload(id)
  // The request key stays the same from one attempt to the next, which is what lets a repeated
  // publish end in one post.
  const publish = () => library.transfers.publishStagedClip(uploadId, 'Once', 'Only', undefined, undefined, 'one draft')
  return { id, uploadId, publish }
}
async function postsMade() {
  const { items } = await cloud.call<{ items: { post?: { title?: string } }[] }>('GET', '/api/feed')
  return items.filter(({ post }) => post?.title === 'Only').length
}

test('a post whose answer was lost is made once, however often it is tried', async () => {
  const { uploadId, publish } = await stage()
  lostAnswers = 2 // the service is asked a second time at once
  // Both lost answers are used up here (2, 1, 0), so the next publish hears its answer.
  expect(await publish()).toMatchObject({ ok: false, uploadId })
  expect(await publish()).toMatchObject({ ok: true })
  expect(await postsMade()).toBe(1)
})

test.each([
  ['a full storage', 507, true],
  ['a service that is down', 503, true],
  ['an upload that has expired', 410, false],
])('%s: whether the same upload can be published later', async (_, status, isKept) => {
  const { uploadId, publish } = await stage()
  await cloud.disturb(PUBLISH, { status })
  const refused = await publish()
  // 507 and 503 lie outside 400 to 499, so the upload id comes back. 410 counts as a refusal and
  // drops the upload.
  expect([refused.status, refused.uploadId]).toEqual([status, isKept ? uploadId : undefined])
  expect((await publish()).ok).toBe(isKept)
})

test('giving up an upload leaves one that is being published', async () => {
  const { id, uploadId, publish } = await stage()
  // The delay keeps the publish open while the upload is given up.
  await cloud.disturb(PUBLISH, { delayMs: 500 })
  const publishing = publish()
  await library.transfers.abandonStagedClip(id, uploadId)
  expect(await publishing).toMatchObject({ ok: true })
  expect(await postsMade()).toBe(1)
})

test('a clip is sent ahead while its copy for the library is still on the way', async () => {
  await cloud.disturb('PUT /storage/:file*', { delayMs: 1500 })
  const saving = library.transfers.uploadClipToCloud(library.getClips()[0]?.id ?? '')
  expect((await stage()).uploadId).not.toBe('')
  expect(await saving).toMatchObject({ ok: true })
})
