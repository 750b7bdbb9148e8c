import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { createStore } from '../data/store.ts'
import type { Call } from '../http/router.ts'
import { STORAGE_BYTES } from '../media/uploads.ts'
import type { Service } from '../topics.ts'
import { createClips } from './clips.ts'
import type { CloudClip } from './records.ts'
import { clipSharingRoutes } from './sharing-routes.ts'

/** Shares clips of a player whose friend has an empty cloud library. */
function createSharing() {
  const folder = mkdtempSync(join(tmpdir(), 'kestova-sharing-'))
  const store = createStore({ folder, now: Date.now })
  // The store is closed first, as its folder is deleted right after.
  onTestFinished(() => {
    store.close()
    rmSync(folder, { recursive: true })
  })
  const clips = createClips({ store, contentReports: { isTakenDown: () => false } } as never)
  // Everybody is a friend here, and empty settings count as open to shares. `files` is left out,
  // which works only while `copyOf` returns the file it was given: `sharedCopyOf` needs `files`
  // just for a different one.
  const service = {
    clips,
    shownMedia: { copyOf: async (_playerId: string, file: string) => file },
    creators: { storageBytes: () => STORAGE_BYTES },
    people: { settingsOf: () => ({}) },
    follows: { isFriend: () => true },
    notifications: { notify() {} },
    uploads: { discardSoon() {} },
    now: Date.now,
  } as unknown as Service
  const routes = clipSharingRoutes(service)
  // Any stored clip will do as a template, but there must be one: the samples of the store provide
  // it.
  const [sample] = clips.forFigures()
  const player = { userId: 'tamsin', displayName: 'Tamsin' }
  return async (clip: Partial<CloudClip> & { cloudClipId: string }, how = 'share') => {
    // The origin is set because a template with SHARE_CONNECT would be refused. Fields from the
    // test come last and win.
    const { cloudClipId } = clips.add({ ...sample!, ownerId: 'tamsin', origin: 'CLIP', ...clip })
    const call = { player, params: { cloudClipId }, body: { recipientIds: ['friend'] }, request: { headers: {} } }
    // Routes are found by their exact name, so a changed path in the routes must be changed here,
    // too.
    const route = routes.find(({ name }) => name === `POST /api/cloud-clips/:cloudClipId/${how}`)
    return route?.handle(call as unknown as Call)
  }
}

test('friends receive only as many clips as fit into their cloud storage', async () => {
  const share = createSharing()
  const answers: unknown[] = []
  // One after the other, since each clip must be stored before the next is checked: 0.4 and 0.8 of
  // the storage fit, 1.2 does not.
  for (const cloudClipId of ['one', 'two', 'three'])
    answers.push(await share({ cloudClipId, sizeBytes: STORAGE_BYTES * 0.4 }))
  const [sent, refused] = [{ delivered: ['friend'] }, { delivered: [], ineligible: ['friend'] }]
  expect(answers).toMatchObject([sent, sent, refused])
})

test('a part of a clip is only sent once it is cut: until then, it has the file of the whole clip', async () => {
  const share = createSharing()
  // Both calls use the same id and differ only in status, so the status alone decides.
  await expect(share({ cloudClipId: 'part', status: 'PROCESSING' })).rejects.toMatchObject({ code: 'NOT_READY' })
  await expect(share({ cloudClipId: 'part', status: 'READY' })).resolves.toMatchObject({ delivered: ['friend'] })
})

test('a picture that is too large for everybody else gets no link', async () => {
  const share = createSharing()
  // Both files have 60 MiB, or 62,914,560 bytes. Only the picture is refused, which shows that the
  // limit depends on the kind of file and not just on its size.
  const poster = { file: 'uploads/poster.png', sizeBytes: 60 * 2 ** 20 }
  await expect(share({ cloudClipId: 'poster', ...poster }, 'share-link')).rejects.toMatchObject({ code: 'TOO_LARGE' })
  const film = { file: 'uploads/film.mp4', sizeBytes: 60 * 2 ** 20 }
  await expect(share({ cloudClipId: 'film', ...film }, 'share-link')).resolves.toHaveProperty('shareToken')
})
