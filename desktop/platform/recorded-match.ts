import { EventEmitter } from 'node:events'
import { parseJson } from '../../shared/parse-json.ts'
import type { GameEventPackage } from './game-platform.ts'

const LEAD_IN_MS = 3_000

interface LineTimes {
  at?: number
  monoMs: number
}

/** One line of a recorded match, as the host records it from the platform. */
export type RecordingLine = LineTimes &
  (
    | { kind: 'recording'; version: number }
    | { kind: 'package'; event: string; name?: string; version?: string }
    | { kind: 'game-detected'; owGameId: string; supported?: boolean; name?: string }
    | { kind: 'game-exit'; owGameId: string }
    | { kind: 'features'; owGameId: string; outcome: unknown }
    | { kind: 'arrival'; channel: string; owGameId: string; payload: unknown }
    | { kind: 'elevated-privileges-required'; owGameId: string }
    | { kind: 'gep-error'; owGameId: string; error: unknown }
    | { kind: 'truncated'; atArrival: number }
    | { kind: 'closed'; arrivals: number; skipped: number }
  )

const lineKinds: ReadonlySet<unknown> = new Set<RecordingLine['kind']>([
  'recording',
  'package',
  'game-detected',
  'game-exit',
  'features',
  'arrival',
  'elevated-privileges-required',
  'gep-error',
  'truncated',
  'closed',
])

function parseLine(line: string): RecordingLine | undefined {
  const value = parseJson(line)
  if (typeof value !== 'object' || value === null || !('kind' in value) || !('monoMs' in value)) return undefined
  return lineKinds.has(value.kind) && typeof value.monoMs === 'number' ? (value as RecordingLine) : undefined
}

/** The lines that can be replayed; damaged ones are left out. */
export function parseGepRecording(text: string): readonly RecordingLine[] {
  return text.split(/\r?\n/).flatMap((line) => parseLine(line.trim()) ?? [])
}

interface ReplayScheduler {
  /** Monotonic milliseconds. */
  now(): number
  /** Answers how to cancel. */
  after(delayMs: number, run: () => void): () => void
}

const systemScheduler: ReplayScheduler = {
  now: () => performance.now(),
  after(delayMs, run) {
    const timer = setTimeout(run, delayMs)
    return () => clearTimeout(timer)
  },
}

export interface GepReplay extends GameEventPackage {
  /**
   * With `lateMs`, joins a match that began so long ago. As the platform does it, the present state is reported at
   * once, and past events aren't.
   */
  start(lateMs?: number): void
  stop(): void
}

function asPackageEvent(line: RecordingLine): [name: string, ...details: unknown[]] | undefined {
  if (!('owGameId' in line)) return undefined
  const gameId = Number(line.owGameId)
  switch (line.kind) {
    case 'game-detected':
      return ['game-detected', { enable() {} }, gameId, line.name ?? '']
    case 'game-exit':
    case 'elevated-privileges-required':
      return [line.kind, {}, gameId]
    case 'arrival':
      return [line.channel, {}, gameId, line.payload]
    case 'gep-error':
      return ['error', {}, gameId, line.error]
    default:
      return undefined
  }
}

/** Replays recorded game events in place of the platform's, with the same pauses between them. */
export function createGepReplay(lines: readonly RecordingLine[], scheduler = systemScheduler): GepReplay {
  const replayed = lines.flatMap((line) => {
    const event = asPackageEvent(line)
    return event ? [{ monoMs: line.monoMs, event }] : []
  })
  const games = new Map<number, string>()
  for (const line of lines)
    if (line.kind === 'game-detected') games.set(Number(line.owGameId), line.name ?? line.owGameId)

  const listeners = new EventEmitter()
  let state: 'new' | 'playing' | 'over' = 'new'
  let cancelNext: (() => void) | undefined

  function emit(name: string, ...details: unknown[]) {
    // One by one, so that a listener that throws does not keep the event from the others.
    const all = listeners.listeners(name)
    for (const listener of all)
      try {
        listener(...details)
      } catch (error) {
        console.warn(`[gep] replay listener for ${name} threw: ${error}`)
      }
    return all.length > 0
  }

  function playFrom(index: number, startedAt: number, joinedAfterMs: number) {
    const next = replayed[index]
    if (state === 'over') return
    if (!next) {
      state = 'over'
      console.log(`[gep] replay finished: ${replayed.length} line(s)`)
      return
    }
    const afterMs = LEAD_IN_MS + next.monoMs - (replayed[0]?.monoMs ?? 0)
    cancelNext = scheduler.after(Math.max(0, startedAt + afterMs - scheduler.now()), () => {
      const isOver = next.event[0] === 'new-game-event' && afterMs < joinedAfterMs
      // Through the package's own `emit`, because the diagnostic log may have wrapped it.
      if (!isOver) replay.emit(...next.event)
      playFrom(index + 1, startedAt, joinedAfterMs)
    })
  }

  const replay: GepReplay = {
    on: (name, listener) => listeners.on(name, listener),
    removeListener: (name, listener) => listeners.removeListener(name, listener),
    emit,
    getFeatures: async () => [],
    setRequiredFeatures: async () => {},
    getSupportedGames: async () => [...games].map(([id, name]) => ({ id, name })),
    start(lateMs = 0) {
      if (state !== 'new') return
      state = 'playing'
      console.log(`[gep] replaying ${replayed.length} recorded line(s)`)
      playFrom(0, scheduler.now() - lateMs, lateMs)
    },
    stop() {
      state = 'over'
      cancelNext?.()
    },
  }
  return replay
}
