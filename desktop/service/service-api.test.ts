import { expect, test } from 'vitest'
import { z } from 'zod'
import { callThrough } from './service-api.ts'

const job = z.object({ status: z.string() })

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
  expect(await call('GET /api/jobs/:jobId', { jobId: 'a' }, { answer: job })).toMatchObject({ ok: false, status: 201 })
  expect(await call('GET /api/jobs/:jobId', { jobId: 'a' })).toMatchObject({ ok: true })
})
