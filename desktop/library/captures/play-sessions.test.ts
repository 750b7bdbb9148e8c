/*
 * Drives the session tracker under a fake clock, with a set of pids standing in for the running
 * processes. Capturing and being in a game are fixed to false, so the process check alone decides
 * when a session ends.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createPlaySessions, type EndedSession } from './play-sessions.ts'

const running = new Set<number>()
let ended: EndedSession[]
let sessions: ReturnType<typeof createPlaySessions>

beforeEach(() => {
  vi.useFakeTimers({ now: 1000 })
  running.clear()
  ended = []
  sessions = createPlaySessions({
    isProcessRunning: (pid) => running.has(pid),
    isCapturing: () => false,
    isInGame: () => false,
    onEnded: (session) => ended.push(session),
  })
})
afterEach(() => vi.useRealTimers())

test('a session ends once its game has closed, and goes on when the player comes back before', () => {
  running.add(7)
  sessions.entered({ pid: 7 })
  sessions.clipTaken()('a.mp4')
  vi.advanceTimersByTime(10_000)
  sessions.left()
  vi.advanceTimersByTime(10_000)
  sessions.entered({ pid: 7 })
  sessions.clipTaken()('b.mp4')
  sessions.left()
  running.clear()
  // The check made on leaving still found pid 7, so only the recheck after 2000 ms ends the
  // session. Its end stays the moment of leaving, 21 000.
  vi.advanceTimersByTime(2000)
  expect(ended).toEqual([{ startedAtMs: 1000, endedAtMs: 21_000, clipPaths: ['a.mp4', 'b.mp4'] }])
})

test('clips of another game begin the session anew; one without clips is no session', () => {
  sessions.entered({ pid: 7 })
  sessions.clipTaken()('a.mp4')
  vi.advanceTimersByTime(5000)
  sessions.playing({ pid: 8 })
  sessions.clipTaken()('b.mp4')
  sessions.left()
  sessions.entered({ pid: 9 })
  sessions.left()
  // Saving b.mp4 dropped a.mp4 and moved the start to 6000, when pid 8 appeared.
  expect(ended).toEqual([{ startedAtMs: 6000, endedAtMs: 6000, clipPaths: ['b.mp4'] }])
})
