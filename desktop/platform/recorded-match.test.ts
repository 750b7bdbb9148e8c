/*
 * Plays short recordings through createGepReplay on a fake clock and notes which listeners hear
 * what, and when. The first replayed line comes after a lead-in of 3000 ms, and the later ones
 * keep their recorded distance from it. The last test instead parses each file in the matches
 * folder.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import { createGepReplay, parseGepRecording } from './recorded-match.ts'

const recording = [
  { kind: 'recording', monoMs: 100, version: 1 },
  { kind: 'game-detected', monoMs: 500, owGameId: '21640', name: 'Some game' },
  { kind: 'arrival', monoMs: 1_500, owGameId: '21640', channel: 'new-game-event', payload: { key: 'kill' } },
  { kind: 'gep-error', monoMs: 1_600, owGameId: '21640', error: 'lost' },
  { kind: 'game-exit', monoMs: 2_500, owGameId: '21640' },
  { kind: 'closed', monoMs: 2_600, arrivals: 1, skipped: 0 },
].map((line) => JSON.stringify(line))

test('a recording arrives again at its recorded distances, damaged lines and listeners aside', async () => {
  // The replay works out each delay from performance.now(), so that clock has to move together
  // with the timers.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] })
  // A line cut short, an empty one and Windows line ends are mixed in; the parser has to pass over
  // them.
  const replay = createGepReplay(
    parseGepRecording([...recording.slice(0, 2), '{"kind":"arri', '', ...recording.slice(2)].join('\r\n')),
  )
  const heard: unknown[] = []
  const start = performance.now()
  const note = (name: string) => (_: unknown, gameId: number, detail?: unknown) =>
    heard.push([Math.round(performance.now() - start), name, gameId, detail])
  // Registered before the noting listeners, so its error comes first and would silence them if
  // emit let it through.
  replay.on('game-detected', () => {
    throw new Error('a listener of its own')
  })
  for (const name of ['game-detected', 'new-game-event', 'error', 'game-exit'] as const) replay.on(name, note(name))

  replay.start()
  await vi.advanceTimersByTimeAsync(10_000)
  vi.useRealTimers()
  // Times count from the game-detected line at 500: the kill at 1500 comes at 3000 + 1000 = 4000.
  // The 'recording' and 'closed' lines reach no listener.
  expect(heard).toEqual([
    [3_000, 'game-detected', 21640, 'Some game'],
    [4_000, 'new-game-event', 21640, { key: 'kill' }],
    [4_100, 'error', 21640, 'lost'],
    [5_000, 'game-exit', 21640, undefined],
  ])
  expect(await replay.getSupportedGames()).toEqual([{ id: 21640, name: 'Some game' }])
})

test('a match that is noticed late goes on at its own time, without what has happened already', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] })
  const later = JSON.stringify({ ...JSON.parse(recording[2] ?? ''), monoMs: 2_400 })
  const replay = createGepReplay(parseGepRecording([...recording.slice(0, 4), later, ...recording.slice(4)].join('\n')))
  const heard: unknown[] = []
  const start = performance.now()
  for (const name of ['game-detected', 'new-game-event'] as const)
    replay.on(name, () => heard.push([Math.round(performance.now() - start), name]))

  // Joining 4500 ms late drops the kill due at 4000. The one recorded at 2400 is due at 4900, so
  // 400 ms remain, while game-detected is reported at once.
  replay.start(4_500)
  await vi.advanceTimersByTimeAsync(10_000)
  vi.useRealTimers()
  expect(heard).toEqual([
    [0, 'game-detected'],
    [400, 'new-game-event'],
  ])
})

test('a stopped replay says no more', async () => {
  vi.useFakeTimers()
  const replay = createGepReplay(parseGepRecording(recording.join('\n')))
  const heard = vi.fn<() => void>()
  replay.on('new-game-event', heard)
  replay.start()
  // Between game-detected at 3000 and the kill at 4000, so a timer is pending when stop is called.
  await vi.advanceTimersByTimeAsync(3_500)
  replay.stop()
  await vi.advanceTimersByTimeAsync(10_000)
  vi.useRealTimers()
  expect(heard).not.toHaveBeenCalled()
})

const matches = new URL('matches/', import.meta.url)
test.each(readdirSync(matches))('every line of %s can be replayed', (name) => {
  const text = readFileSync(new URL(name, matches), 'utf8')
  // The parser drops what it can't read, so equal counts mean that no line was lost.
  expect(parseGepRecording(text)).toHaveLength(text.trim().split('\n').length)
})
