import { expect, test, vi } from 'vitest'
import { Refusal } from '../http/refusal.ts'
import type { Service } from '../topics.ts'
import { clipForOthers } from './for-others.ts'
import type { CloudClip } from './records.ts'

test.each([
  ['cannot be read is looked at once an hour', new Refusal(415, 'UNSUPPORTED', 'This cannot be read'), [1, 2]],
  ['had no room on the disk is tried again each time', new Error('no space left on device'), [2, 3]],
])('a shared clip that %s', async (_, failure, [atOnce, later]) => {
  let now = 0
  const copyOf = vi.fn<() => Promise<never>>(() => Promise.reject(failure))
  const service = { shownMedia: { copyOf }, now: () => now } as unknown as Service
  const clip = { file: 'a.mp4', ownerId: 'a' } as CloudClip
  const open = () => expect(clipForOthers(service, clip)).rejects.toBe(failure)
  await open()
  await open()
  expect(copyOf).toHaveBeenCalledTimes(atOnce!)
  now += 3_600_001
  await open()
  expect(copyOf).toHaveBeenCalledTimes(later!)
})
