/*
 * Drives the stream journal against real files in a temporary folder, writing through its methods
 * and then reading everything back with list(). One test spreads a stream over two parts, the
 * other mixes in lines and a file that must be ignored. The folder is new for each test, so counts
 * of files are exact.
 */
import { appendFileSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { newTempFolder } from '../../files/test/temp-folder.ts'
import { createStreamNotes } from '../vods/stream-notes.ts'
import { createStreamJournal, type StreamJournal } from './stream-journal.ts'

let folder: string
let journal: StreamJournal
const files = () => readdirSync(folder)

beforeEach(() => {
  const userData = newTempFolder('journal')
  folder = join(userData, 'stream-sessions')
  journal = createStreamJournal({ userData })
})

const killAt = (atMs: number) => ({ atMs, category: 'kill' as const, source: 'gep-event' as const, owGameId: 'any' })

test('a stream that was taken up again reads as one, in the order in which things happened', async () => {
  // Without an open stream there is no file to write to, so this kill is dropped and must not show
  // up in the list below.
  journal.record(killAt(1)) // nobody streams yet
  const before = Date.now()
  journal.start('one', 1000)
  // A second start of the session that is already open does nothing: no second file, no second
  // start line.
  journal.start('one', 1001)
  const unknown = { currentGame: async () => undefined, heldGameWindow: () => undefined }
  const notes = createStreamNotes({ journal, leadMs: () => 500, ...unknown })
  // The lead of 500 ms is taken off, so 1700 is noted as 1200.
  notes.noteMoment('any', { category: 'kill', atMs: 1700 }) // told half a second after it happened
  journal.recordFacecam({ atMs: 1150, region: null })
  journal.stop(1300)
  // The file name holds the opening time to the millisecond. Two parts opened in the same
  // millisecond would share one file, and the count of two below would fail.
  await vi.waitFor(() => expect(Date.now()).toBeGreaterThan(before))
  journal.start('one', 2000)
  // Noted after the kill at 1200 although it happened before it, so the list only matches if
  // moments are sorted by time and not by line.
  journal.record({ ...killAt(1100), countsByRound: true, round: 2 })
  journal.recordGame({ atMs: 2000, gameName: 'Halo' })
  journal.stop(2400)

  expect(await journal.list()).toMatchObject([
    {
      sessionClientId: 'one',
      startedMs: 1000,
      endedMs: 2400,
      moments: [{ atMs: 1100, countsByRound: true, round: 2 }, { atMs: 1200 }],
      games: [{ gameName: 'Halo' }],
      facecam: [{ region: null }],
    },
  ])
  expect(files()).toHaveLength(2)
  await journal.remove('one')
  expect(files()).toEqual([])
})

test('lines and files that are not ours are passed over', async () => {
  journal.start('two', 5)
  const [name = ''] = files()
  // Only the first line yields a moment, and even that one loses its malformed aceEligible and
  // context. The last line is cut off in the middle, as a crash may leave it.
  const lines = [
    '{"t":"m","atMs":7,"category":"kill","owGameId":"any","aceEligible":"true","context":{"map":{}}}',
    '{"t":"m","atMs":7,"category":"kill"}',
    '{"t":"g","atMs":7,"gameName":"  "}',
    '{"t":"c","atMs":7,"region":{"x":0,"y":0,"w":0.01,"h":0.5}}',
    '{"t":"c","atMs":7}',
    '[]',
    '{"t":"end","ended',
  ]
  appendFileSync(join(folder, name), lines.join('\n'))
  writeFileSync(join(folder, 'notes.ndjson'), '{"t":"start","startedMs":1}')
  expect(await journal.list()).toEqual([
    {
      sessionClientId: 'two',
      startedMs: 5,
      endedMs: null,
      seenMs: 7,
      moments: [{ t: 'm', atMs: 7, category: 'kill', owGameId: 'any', aceEligible: undefined, context: undefined }],
      games: [],
      facecam: [],
    },
  ])
  // The session is still open here, so removing it must also close it, while the foreign file
  // stays.
  await journal.remove('two')
  expect([journal.activeSessionId(), files()]).toEqual([null, ['notes.ndjson']])
})
