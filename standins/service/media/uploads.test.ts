/*
 * Checks against a running service that one player cannot pile up announced uploads without limit.
 */
import { expect, test } from 'vitest'
import { runTestService } from '../test-service.ts'

const service = runTestService()

test('of uploads that are announced without end, the oldest are forgotten', async () => {
  const mirelle = await service.as('mirelle')
  const announcement = { filename: 'a.mp4', contentType: 'video/mp4', sizeBytes: 1000 }
  const uploadIds: string[] = []
  for (let count = 0; count < 101; count++) {
    const announced = service.ask<{ uploadId: string }>('POST /api/cloud-clips/presign', mirelle, announcement)
    uploadIds.push((await announced).uploadId)
  }
  const commit = (uploadId?: string) => service.statusOf('POST /api/cloud-clips/commit', mirelle, { uploadId })
  // With 100 open uploads allowed, the 101st pushes out the first, which is then unknown (404).
  // The second is still known, but its file never arrived (409).
  expect([await commit(uploadIds[0]), await commit(uploadIds[1])]).toEqual([404, 409])
})
