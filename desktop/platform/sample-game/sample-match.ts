import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { parseGepRecording } from '../recorded-match.ts'

export const sampleMatchFile = fileURLToPath(new URL('../matches/sample-game.ndjson', import.meta.url))

/** The number that its events go by. */
export const SAMPLE_GAME_ID = 21_640

/** The match's events begin this long after the game does, the replay's own lead-in not counted. */
export const MATCH_STARTS_AFTER_MS = 2_000
const REPLAY_LEAD_IN_MS = 3_000

export interface MatchBeat {
  /** Milliseconds since the game started. */
  atMs: number
  what: 'kill' | 'death' | 'round' | 'won'
}

const beatOf: Readonly<Record<string, MatchBeat['what']>> = {
  kill: 'kill',
  death: 'death',
  match_end: 'won',
}

/** What the game shows at which time, so that picture and events tell the same match. */
export function readMatchBeats(): readonly MatchBeat[] {
  const lines = parseGepRecording(readFileSync(sampleMatchFile, 'utf8'))
  const firstMs = lines.find((line) => 'owGameId' in line)?.monoMs ?? 0
  return lines.flatMap((line) => {
    if (line.kind !== 'arrival') return []
    const { key, value } = line.payload as { key: string; value: unknown }
    const what = key === 'round_phase' && value === 'combat' ? 'round' : beatOf[key]
    return what ? [{ atMs: MATCH_STARTS_AFTER_MS + REPLAY_LEAD_IN_MS + line.monoMs - firstMs, what }] : []
  })
}
