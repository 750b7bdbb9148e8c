/*
 * Checks how a call's name and question become a request, and how answers become successes or
 * failures. The first tests give `callThrough` a sender that answers from memory; the last sends
 * real requests to a local server that greets everyone with a web page.
 */
import { once } from 'node:events'
import { existsSync, mkdtempSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { z } from 'zod'
import { fetchFile } from '../files/fetch-file.ts'
import { sendFile } from './send-file.ts'
import { callThrough, createServiceApi } from './service-api.ts'

const job = z.object({ status: z.string() })

// Slashes are encoded, but dots would pass `encodeURIComponent` unchanged, and an empty id would
// leave the part out. Ids of dots alone or of nothing therefore become `-`.
test.each([
  ['a/../b', 'a%2F..%2Fb'],
  ['..', '-'],
  ['', '-'],
])('the id "%s" stays one part of the path', async (jobId, part) => {
  const asked: string[] = []
  const call = callThrough(async ({ method, path }) => {
    asked.push(`${method} ${path}`)
    return { ok: true, status: 200, body: { status: 'QUEUED' } }
  })
  expect(await call('GET /api/jobs/:jobId', { jobId }, { answer: job })).toMatchObject({ body: { status: 'QUEUED' } })
  expect(asked).toEqual([`GET /api/jobs/${part}`])
})

test('an answer that cannot be read is a failure only for who reads it', async () => {
  const call = callThrough(async () => ({ ok: true, status: 201, body: ['something else'] }))
  // The status stays 201, which tells this failure from a lost connection with its status 0.
  expect(await call('GET /api/jobs/:jobId', { jobId: 'a' }, { answer: job })).toMatchObject({ ok: false, status: 201 })
  expect(await call('GET /api/jobs/:jobId', { jobId: 'a' })).toMatchObject({ ok: true })
})

test("a hotel's sign-in page is no success, for a call, an upload or a download", async () => {
  const hotel = createServer((request, response) => {
    // The request's body has to be drained, or `end` would not come and the upload would get no
    // answer.
    request.resume().on('end', () => {
      response.setHeader('content-type', 'text/html').end('<!doctype html><h1>Welcome</h1>')
    })
  }).listen(0, '127.0.0.1')
  await once(hotel, 'listening')
  const url = `http://127.0.0.1:${(hotel.address() as AddressInfo).port}`
  const folder = mkdtempSync(join(tmpdir(), 'hotel-'))
  const [clip, copy] = [join(folder, 'clip.mp4'), join(folder, 'copy.mp4')]
  // Four bytes, as the `size` given to `sendFile` below says; with another size the upload would
  // fail for that reason instead.
  writeFileSync(clip, 'film')

  const api = createServiceApi({ serviceUrl: url, accessToken: () => 'token' })
  // The page came with status 200, but `answerOf` reports 0, since the service itself was not
  // reached.
  expect(await api.call('DELETE /api/fonts/:fontId', { fontId: 'f1' })).toMatchObject({ ok: false, status: 0 })
  expect(await sendFile(url, { path: clip, size: 4, contentType: 'video/mp4' })).toMatchObject({ ok: false })
  await expect(fetchFile(url, copy)).rejects.toThrow('a web page')
  expect(existsSync(copy)).toBe(false)
  hotel.close()
})
