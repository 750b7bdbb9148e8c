/*
 * Reads ranges of a file in which each digit equals its offset, so the expected body shows which
 * bytes were sent.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { newTempFolder } from '../../files/test/temp-folder.ts'
import { fileResponse } from './file-response.ts'

const path = join(newTempFolder('files'), 'film.mp4')
writeFileSync(path, '0123456789')

// Both ends of a range count, so 2-4 is three bytes. An end of 99 is cut to 9, but a start at 10
// or a suffix of no bytes gets 416.
test.each([
  [undefined, 200, null, '0123456789'],
  ['bytes=2-4', 206, 'bytes 2-4/10', '234'],
  ['bytes=7-', 206, 'bytes 7-9/10', '789'],
  ['bytes=-3', 206, 'bytes 7-9/10', '789'],
  ['bytes=5-99', 206, 'bytes 5-9/10', '56789'],
  ['bytes=10-', 416, 'bytes */10', ''],
  ['bytes=-0', 416, 'bytes */10', ''],
])('%s of a 10-byte file', async (range, status, contentRange, body) => {
  const response = await fileResponse(path, { method: 'GET', headers: new Headers(range ? { range } : {}) })
  expect([response?.status, response?.headers.get('content-range'), await response?.text()]).toEqual([
    status,
    contentRange,
    body,
  ])
})
