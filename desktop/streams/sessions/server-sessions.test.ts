/*
 * Checks how sessions are made, tried again and closed, and how answers about an archive are read.
 * Answers are played from a queue, one for each request, and the requests are noted so that tests
 * can compare their number and order.
 */
import { expect, test } from 'vitest'
import { type Answer, callThrough } from '../../service/service-api.ts'
import { createServerSessions } from './server-sessions.ts'

const stream = { sessionClientId: 'one', startedMs: 0 }
const refused = (status: number): Answer => ({ ok: false, status, message: '' })
const created: Answer = { ok: true, status: 200, body: { streamSessionId: 'stream-1' } }

function open(...answers: Answer[]) {
  const sent: string[] = []
  const call = callThrough(async ({ method, path }) => {
    sent.push(`${method} ${path}`)
    // Once the queue is empty, requests succeed without a body.
    return answers.shift() ?? { ok: true, status: 204, body: undefined }
  })
  // Three waits of 1 ms allow four attempts at most, without slowing the tests.
  return { sent, sessions: createServerSessions({ service: { call }, mayReport: () => true, retriesMs: [1, 1, 1] }) }
}

// 503, 0 and 401 are tried again, 404 is not. The number of calls covers both requests for the
// session, so the second must send nothing.
test.each([
  ['a service that is back after a while', [refused(503), refused(0), refused(401), created], 'stream-1', 4],
  ['a service that stays away', Array.from({ length: 9 }, () => refused(503)), undefined, 4],
  ['a refusal', [refused(404), created], undefined, 1],
])('%s', async (_what, answers, id, calls) => {
  const { sent, sessions } = open(...answers)
  expect(await sessions.ensureSession(stream)).toBe(id)
  expect(await sessions.ensureSession(stream)).toBe(id) // known, or too early for another attempt
  expect(sent).toHaveLength(calls)
})

test('a stream that ends while its session is being made closes that session', async () => {
  const { sent, sessions } = open(created)
  // Both start together, yet the PATCH needs the id that the POST brings, so the update has to
  // wait.
  const [id, isClosed] = await Promise.all([sessions.ensureSession(stream), sessions.updateSession(stream, {})])
  expect([id, isClosed]).toEqual(['stream-1', true])
  expect(sent).toEqual(['POST /api/stream-sessions', 'PATCH /api/stream-sessions/stream-1'])
})

// An id with other characters than digits, as in "12/..", or an unknown status voids the answer,
// while an unreadable date only becomes null. Five seconds after the epoch give 5000.
test.each([
  [
    { status: 'FOUND', videoId: '12' },
    { status: 'FOUND', videoId: '12', createdAtMs: null, durationSec: null },
  ],
  [{ status: 'FOUND', videoId: '12/..' }, undefined],
  [
    { status: 'PENDING', createdAt: 'soon' },
    { status: 'PENDING', videoId: null, createdAtMs: null, durationSec: null },
  ],
  [
    { status: 'FOUND', videoId: '3', createdAt: '1970-01-01T00:00:05Z', durationSec: 7 },
    { status: 'FOUND', videoId: '3', createdAtMs: 5000, durationSec: 7 },
  ],
  [{ status: 'LOST' }, undefined],
])('the archive %j', async (body, archive) => {
  // The first answer goes to the making of the session, the second to the archive.
  const { sessions } = open(created, { ok: true, status: 200, body })
  expect(await sessions.twitchArchive(stream)).toEqual(archive)
})
