/*
 * Runs settleCloudCopy against a fake bridge with scripted answers, and checks the result together
 * with the order of the bridge calls. Each test gives host() its answers in the order of the
 * settle calls and compares the steps it recorded.
 */
import { expect, test } from 'vitest'
import type { LibraryClip, UploadResult } from '../../../shared/records/library.ts'
import { fakeBridge } from '../../test/fakes.ts'
import { settleCloudCopy } from './settled-copy.ts'

const clip = { id: 'a', kind: 'clip', filePath: '/clips/a.mp4', cloudClipId: 'known' } as LibraryClip

function host(answers: readonly UploadResult[]) {
  const steps: string[] = []
  const left = [...answers]
  fakeBridge({
    media: {
      settleCloudCopy: async (id: string) => {
        steps.push(`settle ${id}`)
        return left.shift()
      },
      uploadClipToCloud: async (id: string) => void steps.push(`upload ${id}`),
    },
  })
  return steps
}

test('a known copy is settled all the same, and the id that comes back counts', async () => {
  const steps = host([{ ok: true, status: 200, cloudClipId: 'next' }])
  expect(await settleCloudCopy(clip)).toMatchObject({ ok: true, cloudClipId: 'next' })
  expect(steps).toEqual(['settle a'])
})

test('a clip that is on its way is waited for, and a refusal is no copy', async () => {
  // The first message has to equal ALREADY_SENDING. With another one, settleClip would return this
  // answer at once, without the upload and the second settle.
  const steps = host([
    { ok: false, status: 0, message: 'staging already in progress' },
    { ok: false, status: 507 },
  ])
  expect(await settleCloudCopy(clip)).toEqual({ ok: false, status: 507 })
  expect(steps).toEqual(['settle a', 'upload a', 'settle a'])
})
