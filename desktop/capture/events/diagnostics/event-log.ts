/*
 * Writes one timestamped, redacted line for each event, call and note, and counts updates per game
 * on the way. `emitted` and `heard` share one path and differ only in which count they raise;
 * `received` raises a count without writing a line. A game's counts live in `games` until its exit
 * or `close` turns them into a summary line. Without the switch, or if no file could be opened,
 * there is no writer at all.
 */
import { messageOf } from '../../../../shared/message-of.ts'
import { objectOf, parseArrival, type Channel } from '../payload.ts'
import { isWithheldScope, jsonText, redact } from '../redaction.ts'
import { isSwitchedOn, openLogFile, type LogFile } from './log-file.ts'

/**
 * Pads but doesn't cut: the 28 characters of "elevated-privileges-required" push their text to the
 * right.
 */
const TAG_WIDTH = 22
const WITH_DETAIL: ReadonlySet<string> = new Set([
  'game-detected',
  'game-exit',
  'elevated-privileges-required',
  'error',
])

type CallOutcome = { ok: true; result: unknown } | { ok: false; error: unknown }

/** A log for people to read: what the platform sent, and what the host asked of it. */
export interface GepEventLogWriter {
  /** An event as the package sent it. */
  emitted(event: string, details: readonly unknown[]): void
  /** An event that only a listener of the host saw. */
  heard(event: string, details: readonly unknown[]): void
  /** A listener of the host got an update. */
  received(owGameId: string): void
  call(name: string, owGameId: string, argument: unknown, outcome: CallOutcome): void
  packageVersion(name: string, version: string): void
  note(text: string): void
  gameExit(owGameId: string): void
  close(): void
}

export const isUpdate = (event: string): event is Channel => event === 'new-game-event' || event === 'new-info-update'

const redactedText = (value: unknown) =>
  value instanceof Error ? value.message : jsonText(hideWithheld(redact(value)))

/**
 * Goes down through nested objects, so a field named like a withheld scope loses its whole value
 * at whatever depth it appears.
 */
function hideWithheld(value: unknown): unknown {
  const fields = typeof value === 'object' ? objectOf(value) : undefined
  if (!fields) return value
  return Object.fromEntries(
    Object.entries(fields).map(([name, each]) => [name, isWithheldScope(name) ? '[withheld]' : hideWithheld(each)]),
  )
}

/**
 * Skips the first detail and reads the game and its payload from the next two. For an update in a
 * withheld scope only the scope's name is written.
 */
function textOfEvent(event: string, [, game, detail]: readonly unknown[]): string {
  const gameText = typeof game === 'number' ? String(game) : redactedText(game)
  if (isUpdate(event)) {
    const scope = parseArrival(event, detail)?.scope ?? ''
    return `${gameText} ${isWithheldScope(scope) ? `[${scope} — payload withheld]` : redactedText(detail)}`
  }
  return WITH_DETAIL.has(event) && detail !== undefined ? `${gameText} ${redactedText(detail)}` : gameText
}

const pad = (value: number, width = 2) => String(value).padStart(width, '0')

/**
 * Months count from 0 in a `Date`, hence the 1 added. Milliseconds get three digits, so 7 ms past
 * 09:05:02 reads "09:05:02.007".
 */
function localTime(time: Date) {
  const day = [time.getFullYear(), pad(time.getMonth() + 1), pad(time.getDate())].join('-')
  const clock = [time.getHours(), time.getMinutes(), time.getSeconds()].map((part) => pad(part)).join(':')
  return `${day} ${clock}.${pad(time.getMilliseconds(), 3)}`
}

function createGepEventLog(
  log: Pick<LogFile, 'writeLine' | 'close'>,
  { appVersion, runtime }: { appVersion: string; runtime: string },
): GepEventLogWriter {
  const games = new Map<string, { emitted: number; heard: number; received: number }>()
  const write = (tag: string, text: string) =>
    log.writeLine(`${localTime(new Date())}  ${tag.padEnd(TAG_WIDTH)} ${text}`)

  function count(owGameId: string, what: 'emitted' | 'heard' | 'received') {
    const counts = games.get(owGameId) ?? { emitted: 0, heard: 0, received: 0 }
    counts[what] += 1
    games.set(owGameId, counts)
  }

  // Every event gets a line, but only updates with a numeric game id are counted; a game's start
  // or exit doesn't raise the numbers in its summary.
  const noteEvent = (how: 'emitted' | 'heard') => (event: string, details: readonly unknown[]) => {
    write(event, textOfEvent(event, details))
    if (isUpdate(event) && typeof details[1] === 'number') count(String(details[1]), how)
  }

  // Takes the counts out before writing, so a second exit of the same game writes no second
  // summary. A game without counted updates gets none either.
  function summarise(owGameId: string, ending = '') {
    const counts = games.get(owGameId)
    games.delete(owGameId)
    if (!counts) return
    const { emitted, heard, received } = counts
    const text =
      heard > 0 && emitted === 0
        ? `Kestova's listeners received ${received} event/info update(s); the package's emit was not tapped, so what it emitted is not counted`
        : `the package emitted ${emitted} event/info update(s); Kestova's listeners received ${received}`
    write('summary', `${owGameId} ${text}${ending}`)
  }

  log.writeLine(`Kestova ${appVersion} (${runtime}) — GEP event log started ${localTime(new Date())}`)
  log.writeLine(
    'Every event the GEP package emitted, captured at its own emit before any Kestova listener, and the calls Kestova made to it.',
  )
  log.writeLine('')

  return {
    emitted: noteEvent('emitted'),
    heard: noteEvent('heard'),
    received: (owGameId) => count(owGameId, 'received'),
    call(name, owGameId, argument, outcome) {
      // A call without an argument, such as `getInfo`, shows the game id alone before the arrow.
      const asked = argument === undefined ? owGameId : `${owGameId} ${redactedText(argument)}`
      const answer = outcome.ok
        ? outcome.result === undefined
          ? 'ok'
          : redactedText(outcome.result)
        : `FAILED: ${messageOf(outcome.error)}`
      write(name, `${asked} -> ${answer}`)
    },
    packageVersion: (name, version) => write('package', `${name} ${version}`),
    note: (text) => write('note', text),
    gameExit: (owGameId) => summarise(owGameId),
    close() {
      // Games still running get their summaries before the file closes. `summarise` deletes from
      // the map during this loop, which a `Map` iterator allows.
      for (const owGameId of games.keys()) summarise(owGameId, ' (Kestova stopped while the game was running)')
      log.close()
    },
  }
}

export function openGepEventLog(
  userData: string,
  about: { appVersion: string; runtime: string },
): GepEventLogWriter | undefined {
  // The diagnostics take undefined to mean that nothing is to be tapped, so the package's `emit`
  // and its feature calls then stay as they are.
  if (!isSwitchedOn('KESTOVA_GEP_RECORD')) return undefined
  const log = openLogFile(userData, 'kestova-gep-recordings', 'gep-events', 'log')
  if (log) console.log(`[gep] event log enabled → ${log.directory}`)
  return log && createGepEventLog(log, about)
}
