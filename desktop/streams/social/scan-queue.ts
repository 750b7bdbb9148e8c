/*
 * Works through recordings one at a time and writes the state of each scan to the index. Callers
 * put ids into `waiting`, and `pump` starts the next task when nothing runs, no stream is on and
 * the classifier isn't known to be missing. With nobody waiting it makes up for skipped laughter
 * checks, and with nothing to do it releases the classifier. Each task calls `pump` when it ends,
 * so the queue keeps itself going until something blocks it; then `kick`, a new request or
 * progress with the models wakes it.
 */
import type { VodSettings } from '../../../shared/bridge/vod.ts'
import { messageOf } from '../../../shared/message-of.ts'
import type { SocialScan, VodRecord } from '../../../shared/records/vod.ts'
import type { RecordingImport } from '../vods/recording-import.ts'
import type { VodIndex } from '../vods/vod-index.ts'
import { Postponed } from './hearing.ts'
import type { RecordingScan } from './recording-scan.ts'
import type { SocialClassifier } from './social-classifier.ts'

const PROGRESS_MS = 2000
const NEXT_DOWNLOAD_MS = 10 * 60_000
const MAX_ERROR = 300

export interface SocialScanQueueOptions {
  index: Pick<VodIndex, 'get' | 'list'>
  update: RecordingImport['update']
  showProgress: RecordingImport['showProgress']
  settings: () => VodSettings
  isStreaming: () => boolean
  classifier: Pick<SocialClassifier, 'isOffered' | 'ensureModels' | 'release' | 'stop'>
  recordings: RecordingScan
}

/** Looks for laughter, screams and talk in recordings, one after another and never during a stream. */
export interface SocialScanQueue {
  /** A recording is ready. If the player has chosen to search on this machine, it is scanned at once. */
  noteReady(id: string): void
  /** The player asks for it. */
  scan(id: string): void
  /** Takes up what the last run of the program left undone. */
  resume(): void
  /** The stream that everything waited for is over. */
  kick(): void
  isScanning(id: string): boolean
  /** Lets go of a recording that is to be deleted. */
  forget(id: string): Promise<void>
  stop(): void
}

/**
 * A segment that the scan didn't cover makes the recording due again. A scan without a list of
 * segments counts as complete.
 */
const isScanned = ({ socialScan, segments }: VodRecord) =>
  socialScan?.state === 'done' && segments.every(({ path }) => socialScan.segments?.includes(path) ?? true)
const isUnfinished = ({ socialScan }: VodRecord) => socialScan?.state === 'queued' || socialScan?.state === 'scanning'
const isUnchecked = ({ socialScan, socialMoments = [] }: VodRecord) =>
  socialScan?.state === 'done' && !socialScan.laughterChecked && socialMoments.length > 0

export function createSocialScanQueue(options: SocialScanQueueOptions): SocialScanQueue {
  const { index, update, showProgress, settings, isStreaming, classifier, recordings } = options
  const waiting: string[] = []
  /** Only for these the service is asked to listen. */
  const asked = new Set<string>()
  let running: { id: string; stop: AbortController; end: Promise<unknown> } | undefined
  let nextDownload: NodeJS.Timeout | undefined
  let isStopped = false
  // These two flags are set by tasks that failed for want of a model, and keep `pump` from trying
  // the same again at once.
  let lacksClassifier = false
  let lacksLaughterModel = false

  const isLocal = () => settings().socialScanMode === 'local'
  const setScan = (id: string, socialScan: SocialScan | undefined) => update(id, { socialScan })

  function ensureModels() {
    if (!isLocal() || !classifier.isOffered()) return
    classifier.ensureModels(
      () => {
        // Any stage may have brought the missing model, so both flags are cleared and the tasks
        // find out for themselves.
        lacksClassifier = lacksLaughterModel = false
        pump()
      },
      (error) => void giveUpAsked(error),
    )
  }

  /** The player watches these. The others wait until the models can be downloaded. */
  async function giveUpAsked(error: unknown) {
    await running?.end // it finds out whether the classifier is there
    if (!lacksClassifier) return
    const next = () => waiting.find((each) => asked.has(each)) // others may be taken out meanwhile
    for (let id = next(); id !== undefined; id = next()) {
      // Taken out before the wait, so a `pump` in between can't start a recording that is being
      // given up.
      waiting.splice(waiting.indexOf(id), 1)
      await fail(id, error)
    }
    // Several requests can fail for the same reason; clearing first leaves one timer for the next
    // try. `unref` lets the program exit meanwhile.
    clearTimeout(nextDownload)
    if (waiting.length > 0 && !isStopped) nextDownload = setTimeout(ensureModels, NEXT_DOWNLOAD_MS).unref()
  }

  async function fail(id: string, error: unknown) {
    asked.delete(id)
    console.warn(`[vod] [social] scan of ${id} failed: ${messageOf(error)}`)
    await setScan(id, { state: 'failed', error: messageOf(error).slice(0, MAX_ERROR) })
  }

  function enqueue(id: string) {
    if (isStopped) return
    if (!waiting.includes(id)) {
      waiting.push(id)
      // A recording that is being scanned may wait for another turn, but its shown state stays
      // that of the running scan.
      if (running?.id !== id) void setScan(id, { state: 'queued' })
    }
    ensureModels()
    pump()
  }

  function pump() {
    // A missing classifier holds up local scans only; in cloud mode the queue goes on.
    if (isStopped || running || isStreaming() || (lacksClassifier && isLocal())) return
    const id = waiting.shift()
    // New scans come first: unchecked moments have their turn when nobody waits.
    const unchecked = id === undefined && !lacksLaughterModel ? index.list().find(isUnchecked) : undefined
    if (id !== undefined) start(id, (signal) => scanNext(id, signal))
    else if (unchecked) start(unchecked.id, (signal) => checkAgain(unchecked, signal))
    else classifier.release()
  }

  function start(id: string, work: (signal: AbortSignal) => Promise<unknown>) {
    const stop = new AbortController()
    const end = work(stop.signal)
      .catch((error: unknown) => console.warn(`[vod] [social] ${id} could not be changed: ${messageOf(error)}`))
      .finally(() => {
        running = undefined
        pump()
      })
    running = { id, stop, end }
  }

  async function scanNext(id: string, signal: AbortSignal) {
    try {
      await scanRecording(id, signal)
      // If the recording was asked for again during its scan, it still waits, and has to keep its
      // permission for the service.
      if (!waiting.includes(id)) asked.delete(id)
    } catch (error) {
      // Nothing is written after an abort: `forget` clears the state itself, and after `stop` the
      // unfinished state is what `resume` looks for.
      if (signal.aborted) return
      if (error instanceof Postponed) {
        lacksClassifier = error.awaits === 'models'
        // Back to the front before the state is written, and only once even if it was requested
        // again meanwhile.
        if (!waiting.includes(id)) waiting.unshift(id)
        await setScan(id, { state: 'queued' })
        return
      }
      await fail(id, error)
    }
  }

  async function scanRecording(id: string, signal: AbortSignal) {
    const vod = index.get(id)
    const where = isLocal() ? 'local' : 'cloud'
    if (!vod) return
    // A recording that nobody asked for may still wait when the mode changes to cloud; it loses
    // its state instead of being sent.
    if (vod.state !== 'ready' || (where === 'cloud' && !asked.has(id))) {
      await setScan(id, undefined)
      return
    }
    let toldMs: number | undefined
    const { moments, laughterChecked, segments } = await recordings.findMoments(vod, where, signal, (share) => {
      // The first report writes the state to the index; later ones are only shown, at least 2 s
      // apart. With a report at 0 s, one at 1.5 s is dropped and one at 2.1 s gets through.
      if (toldMs === undefined) void setScan(id, { state: 'scanning', progress: 0 })
      else if (Date.now() - toldMs < PROGRESS_MS) return
      else showProgress(id, 'socialScan', Math.min(0.99, share))
      toldMs = Date.now()
    })
    await update(id, {
      socialMoments: moments,
      socialUploaded: false,
      socialScan: { state: 'done', laughterChecked, segments },
    })
  }

  /** Repeats the check of an earlier scan that was made without the laughter model. */
  async function checkAgain(vod: VodRecord, signal: AbortSignal) {
    // Set beforehand, so that a check that gives nothing or fails leaves it set. Otherwise `pump`
    // would pick the same recording again without end.
    lacksLaughterModel = true
    const socialMoments = await recordings.checkLaughter(vod, vod.socialMoments ?? [], signal)
    if (!socialMoments) return
    // Decided on the record as it is at the time of writing: if it is no longer done, the checked
    // moments are not stored.
    await update(vod.id, ({ socialScan }) =>
      socialScan?.state === 'done'
        ? { socialMoments, socialUploaded: false, socialScan: { ...socialScan, laughterChecked: true } }
        : undefined,
    )
    lacksLaughterModel = false
  }

  return {
    noteReady(id) {
      const vod = index.get(id)
      if (vod && !isScanned(vod) && settings().socialMoments && isLocal() && classifier.isOffered()) enqueue(id)
    },
    scan(id) {
      if (index.get(id)?.state !== 'ready' || !settings().socialScanMode) return
      asked.add(id)
      enqueue(id)
    },
    resume() {
      const vods = index.list()
      for (const { id } of vods.filter(isUnfinished))
        if (isLocal()) enqueue(id)
        else void setScan(id, undefined)
      if (vods.some(isUnchecked)) ensureModels()
      pump()
    },
    kick() {
      // A check that the stream interrupted left this set, so it gets another chance now.
      lacksLaughterModel = false
      if (settings().socialMoments || waiting.length > 0) ensureModels()
      pump()
    },
    isScanning: (id) => running?.id === id,
    async forget(id) {
      asked.delete(id)
      recordings.forget(id)
      // Leaves the line before the running scan is aborted, because the end of that scan calls
      // `pump`, which could start it anew.
      if (waiting.includes(id)) waiting.splice(waiting.indexOf(id), 1)
      if (running?.id === id) {
        running.stop.abort()
        // The caller may delete the files after this, so the scan has to be over first.
        await running.end
      }
      const vod = index.get(id)
      if (vod && isUnfinished(vod)) await setScan(id, undefined)
    },
    stop() {
      // Set before the abort, so the `pump` that follows the ended task starts nothing more.
      isStopped = true
      clearTimeout(nextDownload)
      running?.stop.abort()
      classifier.stop()
    },
  }
}
