import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import { vodCutTitle, wholeHeadline } from '../../shared/moments.ts'
import { createAutoClips } from '../capture/auto-clips/auto-clips.ts'
import { type GepService, startGepService } from '../capture/events/game-event-service.ts'
import { streamLeadMs } from '../capture/events/offsets.ts'
import { watchPackageEvents } from '../capture/events/package-versions.ts'
import { markersFromMoments } from '../library/captures/capture-intake.ts'
import { parseGepRecording, type RecordingLine } from '../platform/recorded-match.ts'
import { storyFrom } from '../streams/sessions/stream-story.ts'
import type { JournalMoment } from '../streams/sessions/stream-journal.ts'
import { createStreamNotes } from '../streams/vods/stream-notes.ts'
import { vodMomentMarkers } from '../streams/vods/vod-markers.ts'

const BURST_MS = 500
const CLIP_SEC = 30
const folder = mkdtempSync(join(tmpdir(), 'kestova-matches-'))
const matches = fileURLToPath(new URL('../platform/matches/', import.meta.url))

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
})
afterAll(() => rmSync(folder, { recursive: true }))

const settings = {
  autoClipEnabled: true,
  autoClipTriggers: undefined,
  autoClipKillCounts: undefined,
  autoClipsPerSession: 10,
  autoClipCooldownSec: 30,
}

/** Plays a match and answers what its clips and its stream recording are called and marked with. */
async function play(lines: readonly RecordingLine[]) {
  const file = join(folder, 'match.ndjson')
  writeFileSync(file, lines.map((line) => JSON.stringify(line)).join('\n'))
  vi.stubEnv('KESTOVA_GEP_REPLAY', file)
  const clips: { title: string; markers: string[]; won: unknown }[] = []
  const noted: JournalMoment[] = []
  let service: GepService | undefined
  const autoClips = createAutoClips({
    settings: { get: (name: keyof typeof settings) => settings[name] as never },
    gameEvents: () => service,
    versions: watchPackageEvents(undefined),
    statusAddress: 'http://127.0.0.1:9/',
    clipsFolder: () => folder,
    maxClipSec: () => CLIP_SEC,
    isPaused: () => false,
    async capture({ event, pastDurationSec }) {
      const moments = (await service?.collectClipMoments(Date.now() - pastDurationSec * 1000, Date.now())) ?? []
      const won = moments.find(({ category }) => category === 'match_win')?.context
      clips.push({ title: wholeHeadline(event, moments), markers: markersFromMoments(moments).map(nameOf), won })
      return true
    },
    onFreePlay() {},
    playersWorkOn: () => '',
    removeClip: async () => {},
    reportSession() {},
  })
  const journal = { activeSessionId: () => 'one', record: (moment: JournalMoment) => noted.push(moment) }
  const notes = createStreamNotes({
    journal: journal as never,
    leadMs: streamLeadMs,
    currentGame: async () => undefined,
    heldGameWindow: () => undefined,
  })
  const startedMs = Date.now()
  service = startGepService({
    ...autoClips,
    onMoment(owGameId, moment) {
      autoClips.onMoment(owGameId, moment)
      notes.noteMoment(owGameId, moment)
    },
    packages: undefined,
    versions: watchPackageEvents(undefined),
    userData: folder,
    appVersion: '1.0.0',
    isPackaged: false,
    isStagingChannel: () => false,
  })
  await vi.advanceTimersByTimeAsync(300_000)
  service?.stop()

  const segments = [{ path: '', t0Ms: startedMs, endedMs: startedMs + 300_000, durationSec: 300 }] as never
  const moments = noted.map((moment) => ({ t: 'm' as const, label: undefined, ...moment }))
  const journaled = { sessionClientId: 'one', startedMs, endedMs: null, seenMs: 0, moments, games: [], facecam: [] }
  const story = storyFrom(journaled as never, { segments, gameNames: [] }, () => 3)
  const markers = vodMomentMarkers({ ...story, segments } as never) ?? []
  return { clips, stream: { title: vodCutTitle('', 0, undefined, markers), markers: markers.map(nameOf) } }
}

const nameOf = ({ category, label }: { category: string; label?: string }) => label ?? category

/** The same numbers in every run. */
function numbersFrom(seed: number) {
  let state = seed
  return () => (state = (state * 48_271) % 0x7fffffff) / 0x7fffffff
}

const isArrival = (line: RecordingLine): line is RecordingLine & { kind: 'arrival' } => line.kind === 'arrival'

function shuffled(lines: readonly RecordingLine[], seed: number) {
  const next = numbersFrom(seed)
  return lines
    .map((line) => (isArrival(line) ? { ...line, monoMs: line.monoMs + next() * BURST_MS } : line))
    .toSorted((a, b) => a.monoMs - b.monoMs)
}

/** Tells each event twice that says by a total, an id or a victim which one it is. */
const toldTwice = (lines: readonly RecordingLine[]) =>
  lines.flatMap((line) => {
    const value = isArrival(line) ? String((line.payload as { value: unknown }).value) : ''
    return isArrival(line) && line.channel === 'new-game-event' && value !== ''
      ? [line, { ...line, monoMs: line.monoMs + 200 }]
      : [line]
  })

/** What a clip or a recording is called, and the number of each marker. */
function described({ title, markers }: { title: string; markers: readonly string[] }) {
  const counts = [...new Set(markers)].map((name) => `${markers.filter((each) => each === name).length} ${name}`)
  return [title, ...counts].join(', ')
}

test.each<[name: string, clips: string[], stream: string]>([
  ['apex-legends', ['Multi-kill x3, 3 kill, 1 multikill', 'Revive', 'Match win'], 'Multi-kill, 5 kill, 1 multikill'],
  ['counter-strike', ['Multi-kill x3, 3 kill, 1 multikill', 'Match win'], 'Multi-kill, 4 kill, 1 multikill'],
  [
    'dota-2',
    ['Multi-kill x3, 3 kill, 1 multikill', 'Multi-kill x5, 5 kill, 1 multikill'],
    'Multi-kill x2, 8 kill, 2 multikill',
  ],
  ['escape-from-tarkov', ['Extraction, 1 extraction'], 'Extraction, 1 kill, 1 extraction'],
  ['pubg', ['Multi-kill x3, 3 kill, 1 multikill'], 'Multi-kill, 4 kill, 1 multikill'],
  ['rocket-league', ['Goal, 1 goal', 'Goal, 1 goal'], 'Goal x2, 2 goal'],
  [
    'valorant',
    ['Multi-kill x3 (1v3 clutch), 3 kill, 1 multikill', 'Ace, 5 kill, 1 Ace', 'Match win'],
    'Ace, 8 kill, 1 multikill, 1 Ace',
  ],
])('the clips and the stream of %s are the same in whatever order things are told', async (name, clips, stream) => {
  const lines = parseGepRecording(readFileSync(join(matches, `${name}.ndjson`), 'utf8'))
  const played = await play(lines)
  expect([played.clips.map(described), described(played.stream)]).toEqual([clips, stream])
  for (let seed = 1; seed <= 10; seed += 1) {
    expect(await play(shuffled(lines, seed))).toEqual(played)
    expect(await play(shuffled(toldTwice(lines), seed))).toEqual(played)
  }
})

test('a won match says where and how it was won', async () => {
  const { clips } = await play(parseGepRecording(readFileSync(join(matches, 'valorant.ndjson'), 'utf8')))
  expect(clips.at(-1)?.won).toMatchObject({ gameMode: 'Competitive', mapName: 'Haven' })
})

function ranks(monoMs: number, rank: string, prevMMR: number, newMMR: number): RecordingLine {
  const value = JSON.stringify([{ name: 'Robin', rank, prevMMR, newMMR }])
  const payload = { category: 'playersInfo', key: 'players_rank', value }
  return { kind: 'arrival', channel: 'new-info-update', owGameId: '10798', monoMs, payload }
}

test('a won match says which rank it has brought, also when the ranks are told right after its start', async () => {
  const lines = parseGepRecording(readFileSync(join(matches, 'rocket-league.ndjson'), 'utf8'))
  const lateEnd = lines.map((line) => (line.monoMs < 60_000 ? line : { ...line, monoMs: line.monoMs + 30_000 }))
  const told = [...lateEnd, ranks(300, 'Silver III', 480, 490), ranks(80_000, 'Gold I', 490, 501)]
  const { clips } = await play(told.toSorted((a, b) => a.monoMs - b.monoMs))
  expect(clips.at(-1)?.won).toMatchObject({ rankBefore: 'Silver III', rankAfter: 'Gold I' })
})

test('the kills before and after a new start of the game are no ace together', async () => {
  const lines = parseGepRecording(readFileSync(join(matches, 'counter-strike.ndjson'), 'utf8'))
  const firstRound = lines.filter(({ monoMs }) => monoMs < 20_000)
  const exit = { kind: 'game-exit', owGameId: '22730', monoMs: 20_000 } as const
  const again = firstRound.map((line) => ({ ...line, monoMs: line.monoMs + 30_000 }))
  const { stream } = await play([...firstRound, exit, ...again])
  expect(described(stream)).toBe('Multi-kill x2, 6 kill, 2 multikill')
})
