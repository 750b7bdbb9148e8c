/*
 * Checks over HTTP that the size limit for moments spans all streams of a player and takes from
 * the older ones first, while each upload still succeeds.
 */
import { expect, test } from 'vitest'
import type { StreamSessionMoments } from '../../../shared/service/streams.ts'
import { runTestService } from '../test-service.ts'

const service = runTestService()

test('a player with too many moments keeps those of the newest streams, and none is refused', async () => {
  const mirelle = await service.as('mirelle')
  async function stream(startedAt: string, batches: number) {
    const body = { clientSessionId: startedAt, startedAt }
    const { streamSessionId } = await service.ask<{ streamSessionId: string }>(
      'POST /api/stream-sessions',
      mirelle,
      body,
    )
    const path = `/api/stream-sessions/${streamSessionId}`
    for (let batch = 0; batch < batches; batch++) {
      // The batch number keeps the ids distinct, so no batch replaces another. A moment takes
      // about 4,130 letters as JSON, so 1,600 of them take 6.6 million.
      const moments = Array.from({ length: 400 }, (_, index) => {
        const externalId = `${batch}-${index}`
        return { externalId, occurredAt: startedAt, offsetMs: index, kind: 'kill', payload: 'x'.repeat(4000) }
      })
      expect(await service.statusOf(`POST ${path}/moments`, mirelle, { moments })).toBe(200)
    }
    return async () => (await service.ask<StreamSessionMoments>(`GET ${path}/moments`, mirelle)).moments.length
  }
  const older = await stream('2026-05-01T18:00:00.000Z', 4)
  const newer = await stream('2026-05-02T18:00:00.000Z', 4)
  expect(await newer()).toBe(1600)
  // The newer stream leaves about 3.4 of the 10 million letters, which is room for roughly 820
  // moments.
  expect(await older()).toBeGreaterThan(500)
  expect(await older()).toBeLessThan(1000)
})
