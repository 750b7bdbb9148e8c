import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { createStore } from '../data/store.ts'
import type { Call } from '../http/router.ts'
import { STORAGE_BYTES } from '../media/uploads.ts'
import type { Service } from '../topics.ts'
import { createClips } from './clips.ts'
import { clipSharingRoutes } from './sharing-routes.ts'

test('friends receive only as many clips as fit into their cloud storage', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'kestova-sharing-'))
  const store = createStore({ folder, now: Date.now })
  onTestFinished(() => {
    store.close()
    rmSync(folder, { recursive: true })
  })
  const clips = createClips({ store, contentReports: { isTakenDown: () => false } } as never)
  const service = {
    clips,
    shownMedia: { copyOf: async (_playerId: string, file: string) => file },
    creators: { storageBytes: () => STORAGE_BYTES },
    people: { settingsOf: () => ({}) },
    follows: { isFriend: () => true },
    notifications: { notify() {} },
    now: Date.now,
  } as unknown as Service
  const share = clipSharingRoutes(service).find(({ name }) => name === 'POST /api/cloud-clips/:cloudClipId/share')
  const [sample] = clips.forFigures()
  const player = { userId: 'tamsin', displayName: 'Tamsin' }
  const answers: unknown[] = []
  for (const cloudClipId of ['one', 'two', 'three']) {
    clips.add({ ...sample!, cloudClipId, ownerId: 'tamsin', origin: 'CLIP', sizeBytes: STORAGE_BYTES * 0.4 })
    const call = { player, params: { cloudClipId }, body: { recipientIds: ['friend'] }, request: { headers: {} } }
    answers.push(await share?.handle(call as unknown as Call))
  }
  const [sent, refused] = [{ delivered: ['friend'] }, { delivered: [], ineligible: ['friend'] }]
  expect(answers).toMatchObject([sent, sent, refused])
})
