import { createNews } from '../../../shared/news.ts'
import { redactLog } from './redact-log.ts'

const CAPACITY = 300
/** One chatty part of the program must not push out what the others said. */
const MOST_OF_ONE_TAG = 1 / 3
const MAX_MESSAGE = 600
const TAIL_LINES = 100

const LEVELS = ['log', 'warn', 'error'] as const
type LogLevel = (typeof LEVELS)[number]

export interface LogEntry {
  /** ISO time. */
  at: string
  level: LogLevel
  /** Without secrets. */
  message: string
}

/** The latest lines of the log. */
export interface ConsoleLogRing {
  push(level: LogLevel, details: readonly unknown[]): void
  /** Oldest first. */
  snapshot(): LogEntry[]
  clear(): void
  onEntry(listener: (entry: LogEntry) => void): () => void
}

/** The "recorder" of "[recorder] armed". */
const tagOf = ({ message }: LogEntry) => /^\[([^\]\s]+)\]/.exec(message)?.[1]

function textOf(value: unknown): string {
  if (value instanceof Error) return value.stack ?? `${value.name}: ${value.message}`
  if (typeof value !== 'object' || value === null) return String(value)
  try {
    return JSON.stringify(value) ?? Object.prototype.toString.call(value)
  } catch {
    return Object.prototype.toString.call(value)
  }
}

/** The arguments of a console call as one text, without secrets and no longer than `maxLength`. */
export const lineOf = (details: readonly unknown[], maxLength: number) =>
  redactLog(details.map(textOf).join(' ')).slice(0, maxLength)

export function createConsoleLogRing(capacity = CAPACITY, share = MOST_OF_ONE_TAG): ConsoleLogRing {
  const size = Math.max(1, capacity)
  const sizeOfTag = Math.max(1, Math.floor(size * share))
  const arrived = createNews<LogEntry>(() => {
    // A log line about a listener that fails would come straight back here.
  })
  let entries: LogEntry[] = []

  function makeRoom(tag: string | undefined) {
    const alike = tag === undefined ? [] : entries.filter((entry) => tagOf(entry) === tag)
    const [oldest] = alike.length >= sizeOfTag ? alike : entries.length >= size ? entries : []
    if (oldest) entries = entries.filter((entry) => entry !== oldest)
  }

  return {
    push(level, details) {
      const message = lineOf(details, MAX_MESSAGE)
      const entry = { at: new Date().toISOString(), level, message }
      makeRoom(tagOf(entry))
      entries.push(entry)
      arrived.tell({ ...entry })
    },
    snapshot: () => entries.map((entry) => ({ ...entry })),
    clear() {
      entries = []
    },
    onEntry: arrived.listen,
  }
}

/** Copies every line of the console into a log. Answers how to end that. */
export function captureConsole(log: Pick<ConsoleLogRing, 'push'>): () => void {
  const originals = LEVELS.map((level) => [level, console[level]] as const)
  for (const [level, print] of originals)
    console[level] = (...details: unknown[]) => {
      try {
        log.push(level, details)
      } catch {
        // The line itself still counts.
      }
      print.apply(console, details)
    }
  return () => {
    for (const [level, print] of originals.splice(0)) console[level] = print
  }
}

/**
 * The end of the log for a report, oldest first. Limited in size, and in how many lines one part of the program may
 * have.
 */
export function logTail(entries: readonly LogEntry[]): LogEntry[] {
  const lines = new Map<string, number>()
  const tail: LogEntry[] = []
  for (const entry of entries.toReversed()) {
    if (tail.length === TAIL_LINES) break
    const tag = tagOf(entry)
    const alike = tag === undefined ? 0 : (lines.get(tag) ?? 0)
    if (alike >= Math.floor(TAIL_LINES * MOST_OF_ONE_TAG)) continue
    if (tag !== undefined) lines.set(tag, alike + 1)
    tail.push(entry)
  }
  return tail.toReversed()
}
