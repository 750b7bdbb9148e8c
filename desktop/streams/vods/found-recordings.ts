import { existsSync } from 'node:fs'
import type { FoundRecording, VodRecord } from '../../../shared/records/vod.ts'
import { isBeingWritten } from '../../files/open-writers.ts'
import { createNews, type Listen } from '../../../shared/news.ts'
import { readDuration } from '../../media/clips/video-duration.ts'
import type { RecordingImport } from './recording-import.ts'
import { describeRecording, isCopyOfAny, videosIn } from './recording-folder.ts'
import { filesBefore } from './untold-files.ts'
import { filesOf, type VodIndex, vodIdOf, wasNeverRead } from './vod-index.ts'

/** Newer files may still be being written. */
const QUIET_MS = 2 * 60_000
/** A recording may be paused for so long. To find out whether a file is still open takes a while for each. */
const LONGEST_PAUSE_MS = 24 * 3_600_000
/** Clocks and starts of the streaming program differ a little from ours. */
const SESSION_SLACK_MS = 2 * 60_000
const MAX_OFFERED = 50

/** A stream that still lacks its recording. */
export interface StreamSpan {
  sessionClientId: string
  startedMs: number
  /** Null when its end was not seen. */
  endedMs: number | null
  /** Until when it is known to have gone on. */
  seenMs: number
}

/** Recordings that the streaming program made while nobody followed it. */
export interface FoundRecordings {
  /**
   * Looks through the program's folder. What was recorded during a known stream becomes its recording. Nothing when
   * there is no folder to look through.
   */
  scan(): Promise<readonly FoundRecording[] | undefined>
  /** Whether the program has named another folder since the last search. */
  hasMoved(): boolean
  /** The files that belong to no stream, for the player to choose from. */
  offered(): readonly FoundRecording[]
  importFound(path: string): Promise<VodRecord | undefined>
  dismiss(path: string): Promise<readonly FoundRecording[]>
  onChanged: Listen<readonly FoundRecording[]>
}

const overlap = (a: { from: number; until: number }, b: { from: number; until: number }) =>
  Math.min(a.until, b.until) - Math.max(a.from, b.from)

/** A copied file is younger than what it holds. */
const startOf = ({ createdMs, modifiedMs }: FoundRecording) => Math.min(createdMs, modifiedMs)

/** When a file came into its folder. */
const arrivalOf = ({ createdMs, modifiedMs }: FoundRecording) => Math.max(createdMs, modifiedMs)

async function recordedFrom(file: FoundRecording) {
  const durationSec = (await readDuration(file.path)) ?? 0
  return Math.min(startOf(file), file.modifiedMs - durationSec * 1000)
}

/** The stream during which most of a file was recorded. */
export function streamOf(file: FoundRecording, streams: readonly StreamSpan[]): StreamSpan | undefined {
  const recorded = { from: startOf(file), until: file.modifiedMs }
  const shared = ({ startedMs, endedMs, seenMs }: StreamSpan) =>
    overlap(recorded, { from: startedMs - SESSION_SLACK_MS, until: (endedMs ?? seenMs) + SESSION_SLACK_MS })
  const [best] = streams.toSorted((a, b) => shared(b) - shared(a))
  return best && shared(best) >= 0 ? best : undefined
}

const without = (list: readonly FoundRecording[], path: string) => list.filter((each) => each.path !== path)

export function createFoundRecordings(options: {
  index: VodIndex
  importer: Pick<RecordingImport, 'importRecording'>
  /** The streaming program's folder; nothing while streams are not followed. */
  folder: () => string | undefined
  /** Whether a stream is live or still recorded, so that its own recording will come. */
  isOpen: (sessionClientId: string) => boolean
  /** The streams that are known from their journals. */
  journaled: () => Promise<readonly StreamSpan[]> | readonly StreamSpan[]
}): FoundRecordings {
  const { index, importer, folder, isOpen, journaled } = options
  const changed = createNews<readonly FoundRecording[]>()
  let searchedFolder = folder()

  /** Leaves out files that turned out to belong to a stream. */
  function offered(recordings = index.offeredRecordings()) {
    const known = filesOf(index.list())
    return recordings.filter(({ path }) => !known.has(path))
  }

  async function changeOffered(change: Parameters<VodIndex['noteFound']>[0]) {
    await index.noteFound(change)
    changed.tell(offered())
    return offered()
  }

  async function streamsWithoutRecording(): Promise<StreamSpan[]> {
    const lacks = (id: string) => index.get(id)?.segments.every(wasNeverRead) ?? true
    const streams = (await journaled()).filter(({ sessionClientId }) => lacks(vodIdOf(sessionClientId)))
    const known = new Set(streams.map(({ sessionClientId }) => sessionClientId))
    const waiting = index
      .list()
      .flatMap(({ sessionClientId, streamStartedMs: startedMs, streamEndedMs, segments }) =>
        !segments.every(wasNeverRead) || startedMs === null || known.has(sessionClientId)
          ? []
          : [{ sessionClientId, startedMs, endedMs: streamEndedMs, seenMs: startedMs }],
      )
    return [...streams, ...waiting].map((stream) =>
      isOpen(stream.sessionClientId) ? { ...stream, endedMs: null, seenMs: Date.now() } : stream,
    )
  }

  async function withoutCopies(files: readonly FoundRecording[], known: ReadonlySet<string>) {
    const recordings = [...files, ...index.offeredRecordings()]
    const areCopies = await Promise.all(
      files.map(({ path, createdMs }) => {
        const earlier = recordings.filter((other) => other.createdMs < createdMs)
        return isCopyOfAny(path, [...known, ...earlier.map((other) => other.path)])
      }),
    )
    return files.filter((_, place) => !areCopies[place])
  }

  /** Files that are new and finished, and up to when the folder has been looked through. */
  async function findNew(root: string) {
    const known = new Set([...index.dismissedRecordings(), ...filesOf(index.list())])
    const since = index.lastScanMs() ?? -Infinity
    const quietMs = Date.now() - QUIET_MS
    const [files, unfinished]: [FoundRecording[], FoundRecording[]] = [[], []]
    for (const path of await videosIn(root)) {
      const file = known.has(path) ? undefined : await describeRecording(path)
      if (!file || arrivalOf(file) <= since) continue
      const mayBeOpen = file.modifiedMs > Date.now() - LONGEST_PAUSE_MS
      if (file.modifiedMs > quietMs || (mayBeOpen && (await isBeingWritten(path)))) unfinished.push(file)
      else files.push(file)
    }
    // These files may never change again, so they are remembered until the whole recording is finished.
    const waiting = new Set([...unfinished, ...unfinished.flatMap((file) => filesBefore(file, files))])
    const scannedMs = Math.min(quietMs, ...[...waiting].map((file) => arrivalOf(file) - 1))
    const finished = files.filter((file) => !waiting.has(file))
    return { files: await withoutCopies(finished, known), known, scannedMs }
  }

  return {
    offered: () => offered(),
    hasMoved: () => folder() !== searchedFolder,
    async scan() {
      const root = folder()
      if (!root) return undefined
      // The last search was about another folder. This one's drive may only be back after the next start.
      if (root !== searchedFolder) await index.noteFound(() => ({ lastScanMs: null }))
      if (!existsSync(root)) return undefined
      searchedFolder = root
      const { files, known, scannedMs: searchedMs } = await findNew(root)
      let scannedMs = searchedMs
      const streams = await streamsWithoutRecording()
      const unmatched: FoundRecording[] = []
      for (const file of files) {
        const stream = streamOf(file, streams)
        if (!stream) {
          unmatched.push(file)
          continue
        }
        if (isOpen(stream.sessionClientId)) {
          scannedMs = Math.min(scannedMs, file.modifiedMs - 1) // it is looked at again once the stream is over
          continue
        }
        console.log(`[vod] found ${file.path} for session ${stream.sessionClientId}`)
        void importer.importRecording(file.path, {
          startedMs: file.createdMs < file.modifiedMs ? file.createdMs : stream.startedMs,
          endedMs: file.modifiedMs,
          sessionClientId: stream.sessionClientId,
          stream,
        })
      }
      return changeOffered(({ offeredRecordings }) => {
        const byPath = new Map([...unmatched, ...offeredRecordings].map((file) => [file.path, file]))
        return {
          lastScanMs: scannedMs,
          offeredRecordings: [...byPath.values()]
            .filter(({ path }) => !known.has(path) && existsSync(path))
            .toSorted((a, b) => b.modifiedMs - a.modifiedMs)
            .slice(0, MAX_OFFERED),
        }
      })
    },
    async importFound(path) {
      let file: FoundRecording | undefined
      await changeOffered(({ offeredRecordings, dismissedRecordings }) => {
        file = offered(offeredRecordings).find((each) => each.path === path) // it may have been taken since the player asked
        return {
          offeredRecordings: without(offeredRecordings, path),
          dismissedRecordings: dismissedRecordings.filter((each) => each !== path),
        }
      })
      return file && importer.importRecording(path, { startedMs: await recordedFrom(file), endedMs: file.modifiedMs })
    },
    async dismiss(path) {
      if (!offered().some((each) => each.path === path)) return offered()
      return changeOffered(({ offeredRecordings, dismissedRecordings }) => ({
        offeredRecordings: without(offeredRecordings, path),
        dismissedRecordings: [...new Set([...dismissedRecordings, path])],
      }))
    },
    onChanged: changed.listen,
  }
}
