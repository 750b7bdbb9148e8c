import type { MarkerCategory } from '../../../../shared/moments.ts'
import type { Arrival, Channel } from '../payload.ts'
import { jsonText } from '../redaction.ts'
import { isSwitchedOn, lineTimes, openLogFile, type LogFile } from './log-file.ts'

const MAX_ARRIVALS = 500_000

/** The stretch of time that a saved clip shows. */
export interface ClipWindowRecord {
  file: string
  windowStartMs: number
  windowEndMs: number
  anchoredToRecorder: boolean
  markerCount: number
}

/**
 * Logs when events arrived, which moments they became and which clips show them, to measure the delay of each game's
 * events.
 */
export interface GepOffsetTrace {
  /** Answers the arrival's number. */
  arrival(channel: Channel, owGameId: string, arrival: Arrival): number
  marker(marker: { seq: number; owGameId: string; category: MarkerCategory; leadMs: number }): void
  lifecycle(kind: 'game-detected' | 'game-exit', owGameId: string): void
  capture(clip: ClipWindowRecord): void
  close(): void
}

/** FNV-1a over 16-bit units: tells equal values from different ones without keeping them. */
function digestOf(value: unknown): string {
  const text = jsonText(value)
  let hash = 2_166_136_261
  for (let index = 0; index < text.length; index += 1) hash = Math.imul(hash ^ text.charCodeAt(index), 16_777_619) >>> 0
  return hash.toString(16).padStart(8, '0')
}

const lineOf = (line: object) => jsonText({ ...line, ...lineTimes() })

function createGepTrace(log: Pick<LogFile, 'writeLine' | 'close'>): GepOffsetTrace {
  let seq = 0
  const write = (line: object) => log.writeLine(lineOf(line))
  write({ kind: 'session', maxArrivals: MAX_ARRIVALS })

  return {
    arrival(channel, owGameId, { scope, key, value }) {
      seq += 1
      if (seq <= MAX_ARRIVALS) write({ kind: 'arrival', seq, channel, owGameId, scope, key, digest: digestOf(value) })
      else if (seq === MAX_ARRIVALS + 1) write({ kind: 'truncated', atSeq: seq })
      return seq
    },
    marker: (marker) => write({ kind: 'marker', ...marker }),
    lifecycle: (kind, owGameId) => write({ kind, owGameId }),
    capture: (clip) => write({ kind: 'capture', ...clip }),
    close: () => log.close(lineOf({ kind: 'closed', arrivals: seq })),
  }
}

export function openGepTrace(userData: string): GepOffsetTrace | undefined {
  if (!isSwitchedOn('KESTOVA_GEP_TRACE')) return undefined
  const log = openLogFile(userData, 'kestova-gep-traces', 'gep-trace')
  if (log) console.log(`[gep] offset trace enabled → ${log.directory}`)
  return log && createGepTrace(log)
}
