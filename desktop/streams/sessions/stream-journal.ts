/*
 * Keeps a journal on disk for a running stream, one JSON object per line, and reads the journals
 * back as sessions. start() opens a file and remembers it in `open`; the recording methods append
 * to that file until stop() or remove() lets go of it, and without an open file they do nothing.
 * Reading doesn't depend on `open`: it groups the files in the folder by session, parses their
 * lines and merges the parts into one story.
 */
import { appendFileSync, mkdirSync, readdirSync } from 'node:fs'
import { readFile, unlink } from 'node:fs/promises'
import { join } from 'node:path'
import { messageOf } from '../../../shared/message-of.ts'
import type { MomentCategory, MomentContext } from '../../../shared/moments.ts'
import type { FrameRegion } from '../../../shared/records/vod.ts'
import { whileLocked } from '../../files/move-file.ts'
import { type JournalLine, parseJournal } from './journal-lines.ts'

const FOLDER = 'stream-sessions'
/** A stream that is taken up again after a lost connection has a file for each part. */
const FILE_NAME = /^(.+)-\d{4}-\d\d-\d\dT\d\d-\d\d-\d\d-\d{3}Z\.ndjson$/

/**
 * The one member of the JournalLine union whose tag `t` is Kind, so that filtering by tag also
 * narrows the type.
 */
type LineOf<Kind extends JournalLine['t']> = Extract<JournalLine, { t: Kind }>

/** A moment of play, as it is noted while a stream runs. Times are epoch milliseconds. */
export interface JournalMoment {
  atMs: number
  category: MomentCategory
  source: 'gep-event'
  owGameId: string
  gameName?: string
  context?: MomentContext
  round?: number
  aceEligible?: true
  countsByRound?: true
}

/** A stream as its journal tells it; everything in the order in which it happened. */
export interface JournalSession {
  sessionClientId: string
  /**
   * The earliest start of the parts, or null when no start line could be read.
   */
  startedMs: number | null
  /**
   * Taken from the last end line, or null as long as there is none, as after a crash in the first
   * part.
   */
  endedMs: number | null
  /** When it was last noted to go on. */
  seenMs: number
  moments: readonly LineOf<'m'>[]
  games: readonly LineOf<'g'>[]
  facecam: readonly LineOf<'c'>[]
}

/** Notes what happens in a stream, line by line, so that a crash loses nothing. */
export interface StreamJournal {
  start(sessionClientId: string, startedMs: number): void
  /**
   * Notes the end and closes the journal. What is recorded afterwards is dropped until the next
   * start.
   */
  stop(endedMs: number): void
  activeSessionId(): string | null
  record(moment: JournalMoment): void
  recordGame(game: { atMs: number; gameName: string }): void
  recordFacecam(change: { atMs: number; region: FrameRegion | null }): void
  list(): Promise<JournalSession[]>
  /**
   * Deletes the files of the session's parts, and closes the journal first if this session is the
   * open one.
   */
  remove(sessionClientId: string): Promise<void>
}

/**
 * The sort is stable, so entries of the same time keep the order in which they were written.
 */
const inOrder = <Line extends { atMs: number }>(entries: readonly Line[]) => entries.toSorted((a, b) => a.atMs - b.atMs)

function timeOf(line: JournalLine) {
  if (line.t === 'start') return line.startedMs
  return line.t === 'end' ? line.endedMs : line.atMs
}

/**
 * Expects the lines of the oldest part first, since the last end line counts as the end. Parts of
 * 1000 to 1300 and 2000 to 2400 become one session from 1000 to 2400. Without lines both times are
 * null and seenMs is 0.
 */
function sessionOf(sessionClientId: string, lines: readonly JournalLine[]): JournalSession {
  const all = <Kind extends JournalLine['t']>(kind: Kind) =>
    lines.filter((line): line is LineOf<Kind> => line.t === kind)
  const starts = all('start').map(({ startedMs }) => startedMs)
  return {
    sessionClientId,
    startedMs: starts.length > 0 ? Math.min(...starts) : null,
    endedMs: all('end').at(-1)?.endedMs ?? null,
    seenMs: lines.reduce((latest, line) => Math.max(latest, timeOf(line)), 0),
    moments: inOrder(all('m')),
    games: inOrder(all('g')),
    facecam: inOrder(all('c')),
  }
}

/** The first one's story, with what happened in the others. */
export const joinSessions = (first: JournalSession, others: readonly JournalSession[]): JournalSession => ({
  ...first,
  moments: inOrder([first, ...others].flatMap(({ moments }) => moments)),
  games: inOrder([first, ...others].flatMap(({ games }) => games)),
  facecam: inOrder([first, ...others].flatMap(({ facecam }) => facecam)),
})

async function readSession(sessionClientId: string, paths: readonly string[]) {
  // A part that can't be read counts as empty text, so the other parts still tell their share.
  // Promise.all keeps the order of the paths, on which the session's end depends.
  const texts = await Promise.all(paths.map((path) => readFile(path, 'utf8').catch(() => '')))
  return sessionOf(sessionClientId, texts.flatMap(parseJournal))
}

export function createStreamJournal({ userData }: { userData: string }): StreamJournal {
  const folder = join(userData, FOLDER)
  // The stream being noted now, at most one. Starting another session replaces it without writing
  // an end line for the former.
  let open: { sessionClientId: string; path: string } | undefined

  /** By session, each one's oldest first. */
  function files(): ReadonlyMap<string, string[]> {
    const found = new Map<string, string[]>()
    try {
      // The time stamps have a fixed width, so sorting by name puts the parts of one session in
      // order of time.
      for (const name of readdirSync(folder).toSorted()) {
        // The pattern is greedy and anchored at the stamp, so a session id may itself contain
        // dashes. Other names give undefined and are skipped.
        const sessionClientId = FILE_NAME.exec(name)?.[1]
        if (sessionClientId === undefined) continue
        found.set(sessionClientId, [...(found.get(sessionClientId) ?? []), join(folder, name)])
      }
    } catch {
      // There was no stream yet.
    }
    return found
  }

  /** At once, so that a crash loses nothing. */
  function write(line: object) {
    if (!open) return
    try {
      // Repeated for each line, which costs little and brings the folder back if it was deleted
      // during the stream.
      mkdirSync(folder, { recursive: true })
      appendFileSync(open.path, `${JSON.stringify(line)}\n`)
    } catch (error) {
      // A full disk or a locked file costs this line only; the caller never sees an error.
      console.warn(`[vod] could not write to journal ${open.path}: ${messageOf(error)}`)
    }
  }

  return {
    start(sessionClientId, startedMs) {
      if (open?.sessionClientId === sessionClientId) return
      // Windows allows no colons in file names. The result has to keep matching FILE_NAME, or
      // list() and remove() would no longer find the file.
      const openedAt = new Date().toISOString().replaceAll(/[:.]/g, '-')
      open = { sessionClientId, path: join(folder, `${sessionClientId}-${openedAt}.ndjson`) }
      write({ t: 'start', startedMs })
      console.log(`[vod] journal opened for session ${sessionClientId}`)
    },
    stop(endedMs) {
      // Must come before `open` is cleared, because write() does nothing without it.
      write({ t: 'end', endedMs })
      open = undefined
    },
    activeSessionId: () => open?.sessionClientId ?? null,
    record: (moment) => write({ t: 'm', ...moment }),
    recordGame: (game) => write({ t: 'g', ...game }),
    recordFacecam: (change) => write({ t: 'c', ...change }),
    list: () => Promise.all([...files()].map(([sessionClientId, paths]) => readSession(sessionClientId, paths))),
    async remove(sessionClientId) {
      // Cleared before the files go, since a later append would create the deleted file anew.
      if (open?.sessionClientId === sessionClientId) open = undefined
      // A failure is caught per file, so one part that can't be deleted doesn't keep the others.
      for (const path of files().get(sessionClientId) ?? [])
        await whileLocked(() => unlink(path)).catch((error: unknown) =>
          console.warn(`[vod] could not remove journal ${path}: ${messageOf(error)}`),
        )
    },
  }
}
