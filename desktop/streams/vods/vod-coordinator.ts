import type { VodSettings } from '../../../shared/bridge/vod.ts'
import type { FoundRecording, VodRecord } from '../../../shared/records/vod.ts'
import type { StreamSessions } from '../sessions/stream-sessions.ts'
import type { StreamSource } from '../stream-events.ts'
import type { SocialScanQueue } from '../social/scan-queue.ts'
import type { FoundRecordings } from './found-recordings.ts'
import type { RecordingImport } from './recording-import.ts'
import type { StreamNotes } from './stream-notes.ts'
import { type VodIndex, vodIdOf } from './vod-index.ts'
import { expiredVods, pruneVods } from './vod-storage.ts'

/** Delayed, because looking for recordings would slow down the program's start. */
const LAUNCH_DELAY_MS = 20_000
const REFRESH_DELAY_MS = 750
const RESCAN_DELAY_MS = 150_000
const PRUNE_AGAIN_MS = 10 * 60_000
const MAX_JOURNAL_AGE_MS = 7 * 24 * 3600_000

export interface VodCoordinatorOptions {
  source: StreamSource
  index: VodIndex
  importer: RecordingImport
  found: FoundRecordings
  notes: StreamNotes
  sessions: StreamSessions
  socialScans: Pick<SocialScanQueue, 'resume' | 'kick' | 'stop'>
  settings: () => VodSettings
  isInUse: (vod: VodRecord) => boolean
  refreshLibrary: () => void
}

/** Starts the right work when a stream or recording begins and ends: importing, searching, uploading, deleting. */
export interface VodCoordinator {
  start(): void
  /** Looks for recordings that nobody has told of, and forgets streams that never got one. */
  scanFolder(): Promise<readonly FoundRecording[]>
  /** Deletes what is older than the player keeps recordings. */
  prune(): Promise<void>
  stop(): void
}

/** What the library shows of a recording, beside its moments. */
const summaryOf = ({ state, posterPath, segments, socialScan, socialMoments }: VodRecord) =>
  JSON.stringify([state, posterPath, segments.length, socialScan?.state, socialMoments?.length])

export function createVodCoordinator(options: VodCoordinatorOptions): VodCoordinator {
  const { source, index, importer, found, notes, sessions, socialScans, settings, isInUse, refreshLibrary } = options
  const { journal, twitchImports } = sessions
  const summaries = new Map<string, string>()
  const endings: (() => void)[] = []
  let refresh: NodeJS.Timeout | undefined
  let launch: NodeJS.Timeout | undefined
  let rescan: NodeJS.Timeout | undefined
  let nextPrune: NodeJS.Timeout | undefined

  function refreshIfShown(vod: VodRecord) {
    const summary = summaryOf(vod)
    if (summaries.get(vod.id) === summary) return
    summaries.set(vod.id, summary)
    clearTimeout(refresh)
    refresh = setTimeout(refreshLibrary, REFRESH_DELAY_MS)
  }

  /** Whether a stream and all of its recordings have ended. Without a connection to OBS, that isn't known. */
  function isOver(sessionClientId: string) {
    const { state, sessionClientId: current } = source.status()
    return state === 'connected' && current !== sessionClientId
  }

  /** Deletes a stream's journal once all files of its recording are ready. */
  function forgetJournal({ state, segments, sessionClientId }: VodRecord) {
    const isWhole = state === 'ready' && segments.every(({ durationSec }) => durationSec !== undefined)
    if (isWhole && isOver(sessionClientId)) void journal.remove(sessionClientId)
  }

  async function forgetOldStreams() {
    for (const { sessionClientId, startedMs } of await journal.list()) {
      if (Date.now() - (startedMs ?? 0) < MAX_JOURNAL_AGE_MS || journal.activeSessionId() === sessionClientId) continue
      const vod = index.get(vodIdOf(sessionClientId))
      if (vod && vod.segments.length > 0 && vod.state !== 'ready') continue // its import will be tried again
      await journal.remove(sessionClientId)
      if (vod?.segments.length === 0) await index.remove(vod.id)
    }
  }

  async function scanFolder() {
    // Streams without a recording are only forgotten after a complete search for it.
    if (await found.scan()) await forgetOldStreams()
    return found.offered()
  }

  /** Once the files of a recording that has just ended count as finished. */
  function scanLater() {
    clearTimeout(rescan)
    rescan = setTimeout(() => void scanFolder(), RESCAN_DELAY_MS).unref()
  }

  /** Recordings that are in use are deleted later. */
  async function prune() {
    clearTimeout(nextPrune)
    const keep = settings().keepLocalVods
    await pruneVods({ index, keep, isInUse, now: Date.now() })
    if (expiredVods(index.list(), keep, Date.now()).length === 0) return
    nextPrune = setTimeout(() => void prune().then(refreshLibrary), PRUNE_AGAIN_MS).unref()
  }

  async function tidyUp() {
    try {
      await prune()
      await importer.replayUnfinished()
      await scanFolder()
      scanLater() // for what had only just been recorded
      await twitchImports.resume()
      socialScans.resume()
      for (const vod of index.list()) void sessions.sendSocialMoments(vod)
    } catch (error) {
      console.warn('[vod] launch housekeeping failed', error)
    }
  }

  return {
    start() {
      endings.push(
        source.onStreamStarted(async (stream) => {
          journal.start(stream.sessionClientId, stream.startedMs)
          void twitchImports.streamStarted(stream)
          void notes.noteGame()
          await importer.streamStarted(stream)
          void sessions.streamStarted(stream) // whose stream it is stands in its record
        }),
        source.onStreamStopped(async (stream) => {
          if (journal.activeSessionId() === stream.sessionClientId) journal.stop(stream.endedMs)
          const isRecording = source.status().recording
          await importer.streamStopped(stream)
          socialScans.kick()
          void sessions.streamStopped(stream)
          void twitchImports.streamStopped(stream, isRecording)
        }),
        source.onRecordingFinished((recording) => {
          void importer.recordingFinished(recording)
          if (recording.files.some(({ path }) => path === null)) scanLater()
        }),
        source.onCameraChanged(({ sessionClientId, atMs, region }) => {
          if (journal.activeSessionId() === sessionClientId) journal.recordFacecam({ atMs, region })
        }),
        importer.onUpdated((vod) => {
          forgetJournal(vod)
          void sessions.sendSocialMoments(vod)
          refreshIfShown(vod)
        }),
      )
      launch = setTimeout(() => void tidyUp(), LAUNCH_DELAY_MS)
    },
    scanFolder,
    prune,
    stop() {
      clearTimeout(launch)
      clearTimeout(refresh)
      clearTimeout(rescan)
      clearTimeout(nextPrune)
      for (const end of endings.splice(0)) end()
      importer.stop()
      twitchImports.stop()
      socialScans.stop()
      journal.stop(Date.now())
    },
  }
}
