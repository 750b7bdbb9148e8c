/*
 * Writes the platform's events as JSON lines that the recorded-match parser can read back, when
 * the KESTOVA_GEP_RECORD switch is on. Payloads are redacted and cut to a length before they are
 * stored. Two counts live as long as the recording: arrivals that were admitted and arrivals
 * skipped for their scope. They decide when writing stops and are reported in the closing line.
 */
import { defined } from '../../../../shared/defined.ts'
import type { RecordingLine } from '../../../platform/recorded-match.ts'
import type { FeatureOutcome } from '../feature-registration.ts'
import { parseArrival, type Channel } from '../payload.ts'
import { isWithheldScope, jsonText, redact, redactArrival, shortened } from '../redaction.ts'
import { isSwitchedOn, lineTimes, openLogFile, type LogFile } from './log-file.ts'

const MAX_ARRIVALS = 300_000
const MAX_PAYLOAD_LENGTH = 16_384

/**
 * A plain Omit on a union keeps just the fields that its members share. Distributing it lets each
 * kind of line keep its own.
 */
type DistributiveOmit<T, Keys extends PropertyKey> = T extends unknown ? Omit<T, Keys> : never
type Line = DistributiveOmit<RecordingLine, 'at' | 'monoMs'>

/** Keeps every event of the platform in a file that can be replayed. */
export interface GepRecording {
  packageEvent(event: 'ready' | 'version', name?: string, version?: string): void
  gameDetected(owGameId: string, supported: boolean, name?: string): void
  gameExit(owGameId: string): void
  features(owGameId: string, outcome: FeatureOutcome): void
  arrival(channel: Channel, owGameId: string, payload: unknown): void
  elevatedPrivilegesRequired(owGameId: string): void
  gepError(owGameId: string, error: unknown): void
  close(): void
}

function storedPayload(channel: Channel, payload: unknown): unknown {
  if (payload === undefined || payload === null) return null
  const arrival = parseArrival(channel, payload)
  const redacted = redact(payload)
  const text = jsonText(redacted)
  if (text.length <= MAX_PAYLOAD_LENGTH) {
    try {
      return JSON.parse(text)
    } catch {
      return text // it has no JSON form
    }
  }
  // Too long to keep whole: an unreadable payload becomes cut text, while a readable one keeps its
  // scope and key under the channel's own field name, with the value as cut text.
  if (!arrival) return shortened(text, MAX_PAYLOAD_LENGTH - 1)
  return {
    [channel === 'new-game-event' ? 'feature' : 'category']: arrival.scope,
    key: arrival.key,
    value: shortened(jsonText(redactArrival(arrival)), MAX_PAYLOAD_LENGTH - 1),
    truncated: true,
  }
}

const lineOf = (line: Line) => jsonText({ ...lineTimes(), ...line })

function createGepRecording(log: Pick<LogFile, 'writeLine' | 'close'>): GepRecording {
  let arrivals = 0
  let skipped = 0
  const write = (line: Line) => log.writeLine(lineOf(line))
  write({ kind: 'recording', version: 1 })

  return {
    packageEvent: (event, name, version) => write({ kind: 'package', ...defined({ event, name, version }) }),
    gameDetected: (owGameId, supported, name) =>
      write({ kind: 'game-detected', ...defined({ owGameId, supported, name }) }),
    gameExit: (owGameId) => write({ kind: 'game-exit', owGameId }),
    features: (owGameId, outcome) => write({ kind: 'features', owGameId, outcome }),
    arrival(channel, owGameId, payload) {
      // A withheld arrival leaves nothing but its count, and does not use up the limit.
      if (isWithheldScope(parseArrival(channel, payload)?.scope ?? '')) {
        skipped += 1
        return
      }
      arrivals += 1
      // Arrival 300,001 writes the one truncation line; later ones raise the count and write
      // nothing.
      if (arrivals <= MAX_ARRIVALS)
        write({ kind: 'arrival', channel, owGameId, payload: storedPayload(channel, payload) })
      else if (arrivals === MAX_ARRIVALS + 1) write({ kind: 'truncated', atArrival: arrivals })
    },
    elevatedPrivilegesRequired: (owGameId) => write({ kind: 'elevated-privileges-required', owGameId }),
    gepError: (owGameId, error) =>
      write({ kind: 'gep-error', owGameId, error: error instanceof Error ? error.message : redact(error) }),
    // Capped so that the figure matches the arrival lines written, not the arrivals admitted.
    close: () => log.close(lineOf({ kind: 'closed', arrivals: Math.min(arrivals, MAX_ARRIVALS), skipped })),
  }
}

export function openGepRecording(userData: string): GepRecording | undefined {
  if (!isSwitchedOn('KESTOVA_GEP_RECORD')) return undefined
  const log = openLogFile(userData, 'kestova-gep-recordings', 'gep-recording')
  if (log) console.log(`[gep] raw recording enabled → ${log.directory}`)
  return log && createGepRecording(log)
}
