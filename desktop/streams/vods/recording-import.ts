import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import type { VodSettings } from '../../../shared/bridge/vod.ts'
import { defined } from '../../../shared/defined.ts'
import { messageOf } from '../../../shared/message-of.ts'
import type { VodRecord, VodSegment } from '../../../shared/records/vod.ts'
import { inOrder } from '../../../shared/vod-timeline.ts'
import { fingerprint } from '../../files/file-print.ts'
import { isBeingWritten } from '../../files/open-writers.ts'
import { createNews, type Listen } from '../../../shared/news.ts'
import type { SystemTexts } from '../../texts/system-texts.ts'
import type { FinishedRecording, StreamEnd, StreamStart } from '../stream-events.ts'
import { createFilePreparation } from './file-preparation.ts'
import { createImportQueue } from './import-queue.ts'
import { containerOf } from './ready-segment.ts'
import { findEarlierFiles, findUntoldFiles } from './untold-files.ts'
import { filesOf, type VodChange, type VodIndex, type VodJob, vodIdOf, wasNeverRead } from './vod-index.ts'

/** How often a recording is checked that may still go on although the connection to OBS is lost. */
const RECHECK_MS = 5000

/** What happened in a stream, with times on its recording. Fields that are missing don't change the record. */
export interface StreamStory extends Partial<Pick<VodRecord, 'moments' | 'games' | 'facecam' | 'gameNames'>> {
  startedMs?: number | null
  endedMs?: number | null
}

export interface RecordingImportOptions {
  index: VodIndex
  settings: () => VodSettings
  ffmpegPath: () => string | undefined
  userData: string
  /** Nothing while nobody is signed in. */
  accountKey: () => string | undefined
  /** Nothing for a recording that came without a stream. */
  storyOf: (vod: VodRecord) => Promise<StreamStory | undefined> | StreamStory | undefined
  isLive: (sessionClientId: string) => boolean
  /** Tells the service of a recording that is ready. It fails by itself, and is asked again at the next start. */
  upload: (id: string) => Promise<void>
  notify: (text: string) => void
  texts: () => Pick<SystemTexts, 'streams'>
}

interface RecordingTimes {
  /** Of the file. */
  startedMs?: number | undefined
  endedMs?: number | undefined
  /** Without a session the file becomes a recording of its own. */
  sessionClientId?: string | undefined
  /** Of the whole stream, where that is known to differ. */
  stream?: { startedMs: number; endedMs: number | null } | undefined
}

/** Makes recordings ready to be watched and cut, one after another. */
export interface RecordingImport {
  streamStarted(stream: StreamStart): Promise<void>
  streamStopped(stream: StreamEnd): Promise<void>
  /** Like the others, it answers once the import has run, and the service has been told. */
  recordingFinished(recording: FinishedRecording): Promise<void>
  /** Takes in a file that the streaming program has not told of. */
  importRecording(path: string, times: RecordingTimes): Promise<VodRecord | undefined>
  retry(id: string): Promise<void>
  /** Changes a record and tells everybody who listens. */
  update(id: string, change: VodChange): Promise<VodRecord | undefined>
  /** Tells them how far a job has got, 0 to 1. */
  showProgress(id: string, job: VodJob, progress: number): void
  /** Takes up what the last run of the program left undone. */
  replayUnfinished(): Promise<void>
  /** Ends the work on a recording that is to go. */
  cancel(id: string): Promise<void>
  isImporting(id: string): boolean
  onUpdated: Listen<VodRecord>
  /** A recording can be watched and cut from now on. */
  onReady: Listen<VodRecord>
  stop(): void
}

function newVod(sessionClientId: string, accountKey: string | undefined): VodRecord {
  return defined({
    id: vodIdOf(sessionClientId),
    sessionClientId,
    state: 'recording' as const,
    streamStartedMs: null,
    streamEndedMs: null,
    interrupted: false,
    segments: [],
    moments: [],
    markerCount: 0,
    gameNames: [],
    createdAt: new Date().toISOString(),
    accountKey,
    momentsUploaded: false,
  })
}

/** A file that is known and has not grown since keeps what was measured of it. */
function withSegments(known: readonly VodSegment[], found: readonly VodSegment[]) {
  const converted = new Set(known.map(({ originalPath }) => originalPath))
  const byPath = new Map(known.map((segment) => [segment.path, segment]))
  for (const segment of found.filter(({ path }) => !converted.has(path))) {
    const measured = byPath.get(segment.path)
    const { size: sizeBytes } = fingerprint(segment.path) ?? {}
    const isMeasured = sizeBytes !== undefined && measured?.sizeBytes === sizeBytes
    byPath.set(segment.path, isMeasured ? { ...measured, ...segment, sizeBytes } : segment)
  }
  return inOrder([...byPath.values()])
}

/**
 * Whether a recording still goes on: that the connection was lost, or that the file doesn't grow, doesn't mean that it
 * has ended.
 */
async function isStillRecorded({ segments }: VodRecord) {
  for (const { path, durationSec } of segments)
    if (durationSec === undefined && (await isBeingWritten(path))) return true
  return false
}

export function createRecordingImport(options: RecordingImportOptions): RecordingImport {
  const { index, settings, ffmpegPath, userData, storyOf, isLive, upload, notify, texts } = options
  const updated = createNews<VodRecord>()
  const becameReady = createNews<VodRecord>()
  const rechecks = new Map<string, NodeJS.Timeout>()
  const imports = createImportQueue()
  /** Apart from the imports: these need not wait for a service that does not answer. */
  const uploads = createImportQueue()

  const tell = (vod: VodRecord | undefined) => {
    if (vod) updated.tell(vod)
    return vod
  }
  const update = async (id: string, change: VodChange) => tell(await index.update(id, change))

  const { needsWork, makeReady, deleteSources } = createFilePreparation({ index, settings, update, userData })

  const enqueueImport = (id: string) => imports.add(id, (signal) => importVod(id, signal))
  async function enqueueUpload(id: string) {
    if (index.get(id)?.state === 'ready') await uploads.add(id, () => upload(id))
  }
  async function importAndUpload(id: string) {
    await enqueueImport(id)
    await enqueueUpload(id)
  }

  function recheckLater(id: string) {
    clearTimeout(rechecks.get(id))
    rechecks.set(id, setTimeout(() => void importAndUpload(id), RECHECK_MS).unref())
  }

  async function finish(id: string) {
    const vod = index.get(id)
    if (!vod) return undefined
    const { startedMs, endedMs, ...story } = (await storyOf(vod)) ?? {}
    return update(id, (now) => ({
      ...story,
      state: 'ready',
      error: undefined,
      streamStartedMs: now.streamStartedMs ?? startedMs ?? now.segments[0]?.t0Ms ?? null,
      streamEndedMs: isLive(now.sessionClientId)
        ? null
        : (now.streamEndedMs ?? endedMs ?? now.segments.at(-1)?.endedMs ?? null),
      importedAt: new Date().toISOString(),
    }))
  }

  /** Kestova may have begun to listen in the middle of a recording. */
  async function findUnnamedFiles(files: FinishedRecording['files']) {
    const [first, second] = files
    if (!first || first.path !== null || !second?.path) return []
    const known = filesOf(index.list())
    return findEarlierFiles(second.path, first.t0Ms, (path) => known.has(path))
  }

  /** Adds further files of the recording that OBS hasn't reported. */
  async function addUntoldFiles(vod: VodRecord) {
    const known = filesOf(index.list())
    const untold = await findUntoldFiles(vod, (path) => known.has(path))
    if (untold.length === 0) return vod
    console.log(`[vod] the recording of ${vod.id} goes on in ${untold.map(({ path }) => path).join(', ')}`)
    return update(vod.id, ({ segments }) => ({ segments: inOrder([...segments, ...untold]) }))
  }

  async function importVod(id: string, signal: AbortSignal) {
    const told = index.get(id)
    const vod = told && (await addUntoldFiles(told))
    if (!vod || vod.segments.length === 0) return
    if (vod.state === 'ready' && !vod.segments.some((each) => needsWork(each) && existsSync(each.path))) return
    if (await isStillRecorded(vod)) {
      if (vod.state !== 'recording') await update(id, { state: 'recording', error: undefined })
      recheckLater(id)
      return
    }
    await update(id, { state: 'processing', error: undefined })
    try {
      const ffmpeg = ffmpegPath()
      if (!ffmpeg) throw new Error('ffmpeg is not available')
      await makeReady(id, ffmpeg, signal)
      const ready = await finish(id)
      if (!ready) return
      const { segments, moments } = ready
      console.log(`[vod] VOD ${id} ready: ${segments.length} segment(s), ${moments.length} moment(s)`)
      const { ready: isReady, readyWithOne } = texts().streams
      // One that was ready is only tried again, such as a file that the disk had no room to convert.
      if (vod.state !== 'ready')
        notify(moments.length === 1 ? readyWithOne : isReady.replace('{count}', `${moments.length}`))
      becameReady.tell(ready)
    } catch (error) {
      if (signal.aborted) return // it is taken up again at the next start, unless it was deleted
      console.warn(`[vod] import of ${id} failed: ${messageOf(error)}`)
      await update(id, { state: 'failed', error: messageOf(error) })
    }
  }

  /** Adds files to the recording of a stream, or begins one for them. */
  async function addFiles(
    sessionClientId: string,
    files: readonly VodSegment[],
    factsOf: (now: VodRecord) => Partial<VodRecord>,
  ) {
    const vod = await index.upsert(vodIdOf(sessionClientId), (known) => {
      // The stream was recorded here, so it isn't downloaded from Twitch.
      const { twitchImport: _, ...now } = known ?? newVod(sessionClientId, options.accountKey())
      const segments = withSegments(now.segments, files)
      return { ...now, state: 'processing', segments, momentsUploaded: false, ...factsOf(now) }
    })
    tell(vod)
    if (vod) await importAndUpload(vod.id)
  }

  return {
    async streamStarted({ sessionClientId, startedMs }) {
      const vod = await index.upsert(vodIdOf(sessionClientId), (known) => ({
        ...(known ?? { ...newVod(sessionClientId, options.accountKey()), streamStartedMs: startedMs }),
        streamEndedMs: null,
      }))
      tell(vod)
    },
    async streamStopped({ sessionClientId, startedMs, endedMs }) {
      await update(vodIdOf(sessionClientId), ({ streamStartedMs }) => ({
        streamStartedMs: streamStartedMs ?? startedMs,
        streamEndedMs: endedMs,
      }))
    },
    async recordingFinished({ sessionClientId, streamStartedMs, streamEndedMs, interrupted, files, lastPictureMs }) {
      const segments = files.flatMap(({ path, ...times }): VodSegment[] =>
        path === null ? [] : [{ path, ...times, container: containerOf(path), sizeBytes: 0 }],
      )
      if (segments.length === 0) {
        console.log('[vod] recording finished without a file path; the folder scan will pick it up')
        return
      }
      const earlier = await findUnnamedFiles(files)
      const all = [...earlier, ...segments].map((segment) => defined({ ...segment, lastPictureMs }))
      await addFiles(sessionClientId ?? randomUUID(), all, (now) => ({
        streamStartedMs: now.streamStartedMs ?? streamStartedMs,
        streamEndedMs: streamEndedMs ?? now.streamEndedMs,
        interrupted: now.interrupted || interrupted,
      }))
    },
    async importRecording(path, { sessionClientId = randomUUID(), startedMs, endedMs, stream }) {
      const segment: VodSegment = {
        path,
        t0Ms: startedMs ?? Date.now(),
        endedMs: endedMs ?? null,
        container: containerOf(path),
        sizeBytes: fingerprint(path)?.size ?? 0,
      }
      await addFiles(sessionClientId, [segment], (now) => ({
        // A file that was renamed before it was read is replaced by the one with the new name.
        segments: withSegments(
          now.segments.filter((each) => !wasNeverRead(each)),
          [segment],
        ),
        streamStartedMs: now.streamStartedMs ?? stream?.startedMs ?? startedMs ?? null,
        streamEndedMs: now.streamEndedMs ?? stream?.endedMs ?? endedMs ?? null,
      }))
      return index.get(vodIdOf(sessionClientId))
    },
    async retry(id) {
      const vod = await index.update(id, ({ segments }) =>
        segments.length > 0 ? { state: 'processing', error: undefined } : undefined,
      )
      if (vod) await importAndUpload(id)
    },
    update,
    showProgress: (id, job, progress) => void tell(index.showProgress(id, job, progress)),
    async replayUnfinished() {
      for (const { id, state, segments, momentsUploaded } of index.list()) {
        const hasSources = segments.some(({ originalPath }) => originalPath !== undefined)
        if (hasSources) await imports.add(id, () => deleteSources(id))
        if (segments.length > 0 && (state !== 'ready' || !momentsUploaded)) {
          await enqueueImport(id)
          void enqueueUpload(id)
        }
      }
    },
    async cancel(id) {
      clearTimeout(rechecks.get(id))
      await imports.cancel(id)
    },
    isImporting: imports.isWorkingOn,
    onUpdated: updated.listen,
    onReady: becameReady.listen,
    stop() {
      imports.stop()
      uploads.stop()
      for (const timer of rechecks.values()) clearTimeout(timer)
    },
  }
}
