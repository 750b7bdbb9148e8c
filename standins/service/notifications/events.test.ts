/*
 * Checks the limit on unread data with two in-memory streams of one player, one read and one not.
 */
import type { ServerResponse } from 'node:http'
import { PassThrough } from 'node:stream'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { expect, onTestFinished, test } from 'vitest'
import { createEventStreams } from './events.ts'

test('a client that leaves its events unread is closed, and others still get theirs', async () => {
  const events = createEventStreams()
  onTestFinished(events.closeAll)
  const open = () => {
    const response = Object.assign(new PassThrough(), { writeHead() {} })
    events.open('tamsin', response as unknown as ServerResponse)
    return response
  }
  const [reading, asleep] = [open().resume(), open()]
  for (let sent = 0; sent < 4; sent++) {
    // The limit of 5,000,000 bytes is checked before a write, so two unread events must pile up
    // before a later one closes the stream.
    events.send('tamsin', { data: 'x'.repeat(3_000_000) })
    await nextTurn()
  }
  expect([reading.destroyed, asleep.destroyed]).toEqual([false, true])
})
