/*
 * Fetches the video of a finished stream from Twitch when the stream has no recording of its own.
 * The state of each import lives in the `twitchImport` field of its index record, so an attempt
 * reads it afresh and a later launch can go on from it. Each attempt asks for the archive,
 * resolves the video, downloads it and hands the file to the importer, or sets a timer for another
 * try. `timers` holds what waits and `running` what is under way, both by record id. Whatever
 * removes `twitchImport` from the record thereby ends the import.
 */
import { rm } from 'node:fs/promises'
import { defined } from '../../../shared/defined.ts'
import { messageOf } from '../../../shared/message-of.ts'
import type { TwitchImport, TwitchImportProblem, VodRecord } from '../../../shared/records/vod.ts'
import { wallMsToVodOffsetStrict } from '../../../shared/vod-timeline.ts'
import { captureTimestamp, freePath } from '../../files/capture-names.ts'
import { makeFolder } from '../../files/folders.ts'
import type { SystemTexts } from '../../texts/system-texts.ts'
import type { OwnStream, TwitchArchive } from '../sessions/server-sessions.ts'
import type { StreamEnd, StreamStart } from '../stream-events.ts'
import type { RecordingImport } from '../vods/recording-import.ts'
import { type VodIndex, type VodPatch, vodIdOf } from '../vods/vod-index.ts'
import { downloadHlsVideo, removePart } from './download-video.ts'
import { type TwitchVideo, TwitchVodError } from './twitch-video.ts'

const MINUTE_MS = 60_000
/**
 * Counted from the stop of the stream, to give the archive some time to appear.
 */
const FIRST_ATTEMPT_MS = 2 * MINUTE_MS
/** After each attempt that came too early, or met a failure that may pass. */
const PAUSES_MS = [5, 15, 30, 60].map((minutes) => minutes * MINUTE_MS)
/** While the stream is live, or another player is signed in. */
const RECHECK_MS = 10 * MINUTE_MS
const LAUNCH_DELAY_MS = 5000
/** Twitch keeps some players' streams no longer than this. */
const MAX_UNSEEN_MS = 48 * 3600_000
/** The archive may begin a little before the stream does; more means that its true start was not seen. */
const START_SLACK_MS = 30_000
/**
 * A share is passed on only when it has grown by this much and `PROGRESS_MS` has gone by as well.
 */
const PROGRESS_STEP = 0.01
const PROGRESS_MS = 1000
/**
 * Shorter silenced stretches are stored with the record but not announced.
 */
const TOLD_MUTED_SEC = 60

/** Ends an import: another attempt would meet the same. */
class ImportProblem extends Error {
  readonly reason: TwitchImportProblem

  constructor(reason: TwitchImportProblem) {
    super(reason)
    this.reason = reason
  }
}

/**
 * Only a reason returned here ends an import at once. Network trouble and a video that is not
 * ready give undefined, which leaves the decision to the number of attempts.
 */
function problemOf(error: unknown): TwitchImportProblem | undefined {
  if (error instanceof ImportProblem) return error.reason
  const isFinal = error instanceof TwitchVodError && (error.reason === 'gone' || error.reason === 'forbidden')
  return isFinal ? (error.reason as TwitchImportProblem) : undefined
}

/**
 * Sorts the answers about an archive by the kind of error: a plain `Error` leads to another
 * attempt, an `ImportProblem` ends the import. What comes back has a `videoId` that is not null.
 */
function videoOf(archive: TwitchArchive | undefined) {
  if (!archive || archive.status === 'PENDING') throw new Error('Twitch has not kept it yet')
  if (archive.status === 'NOT_LINKED') throw new ImportProblem('not-linked')
  if (archive.status === 'NO_ARCHIVE' || archive.videoId === null) throw new ImportProblem('no-archive')
  return { ...archive, videoId: archive.videoId }
}

export interface TwitchImportOptions {
  /**
   * The index is only read here; every change goes through the importer's `update`.
   */
  index: Pick<VodIndex, 'get' | 'list'>
  importer: Pick<RecordingImport, 'update' | 'showProgress' | 'importRecording'>
  /** Whether the player wants streams from Twitch. */
  isWanted: () => boolean
  isLive: (sessionClientId: string) => boolean
  /** Nothing while nobody is signed in. */
  accountKey: () => string | undefined
  /**
   * An undefined answer is treated like a pending archive, so it is asked for again later.
   */
  archiveOf: (stream: OwnStream) => Promise<TwitchArchive | undefined>
  resolve: (videoId: string) => Promise<TwitchVideo>
  download?: typeof downloadHlsVideo
  /**
   * Asked anew at each attempt; without a path the import ends as failed.
   */
  ffmpegPath: () => string | undefined
  /** Where the videos go. */
  folder: string
  notify: (text: string) => void
  texts: () => Pick<SystemTexts, 'streams' | 'twitchImports'>
}

/** Fetches a stream that nobody recorded from where it was broadcast. */
export interface TwitchImports {
  streamStarted(stream: StreamStart): Promise<void>
  /**
   * `isRecording` tells that a recording of this stream is on its way, in which case nothing is
   * fetched.
   */
  streamStopped(stream: StreamEnd, isRecording: boolean): Promise<void>
  resume(): Promise<void>
  /** False when there is nothing to fetch. */
  retry(id: string): Promise<boolean>
  dismiss(id: string): Promise<void>
  stop(): void
}

export function createTwitchImports(options: TwitchImportOptions): TwitchImports {
  const { index, importer, isWanted, isLive, accountKey, archiveOf, resolve, ffmpegPath, folder, notify, texts } =
    options
  const { download = downloadHlsVideo } = options
  // At most one timer for each id, since `schedule` clears the earlier one first.
  const timers = new Map<string, NodeJS.Timeout>()
  // An id stays in here until its attempt has fully ended, even after its controller was aborted.
  const running = new Map<string, AbortController>()
  let isStopped = false

  function schedule(id: string, delayMs: number) {
    clearTimeout(timers.get(id))
    // Checked after the old timer is cleared, so that an attempt which ends after `stop` cannot
    // set a new one.
    if (isStopped) return
    const attemptNow = () => {
      timers.delete(id)
      void attempt(id)
    }
    // `unref` keeps a waiting import from holding the process open.
    timers.set(id, setTimeout(attemptNow, delayMs).unref())
  }

  function halt(id: string) {
    clearTimeout(timers.get(id))
    timers.delete(id)
    running.get(id)?.abort()
  }

  /** Ends an import for good. A running download clears up after itself. */
  async function drop(id: string, patch: VodPatch = {}) {
    // The path has to be read first, because the update below removes it together with the import.
    const { outputPath } = index.get(id)?.twitchImport ?? {}
    halt(id)
    // The patch is applied only where an import is still noted; other records stay as they are.
    await importer.update(id, ({ twitchImport }) => (twitchImport ? { ...patch, twitchImport: undefined } : undefined))
    // While an attempt runs, the download may still be writing that file, so it is left to the
    // attempt.
    if (outputPath !== undefined && !running.has(id))
      await removePart(outputPath).catch((error: unknown) =>
        console.warn(`[vod-twitch] ${outputPath} was left half-way and cannot be deleted: ${messageOf(error)}`),
      )
  }

  async function begin({ id }: VodRecord, delayMs: number) {
    // Must be stored before the timer fires: an attempt that finds no `twitchImport` on the record
    // does nothing.
    await importer.update(id, { twitchImport: { state: 'waiting', attempts: 0 } })
    schedule(id, delayMs)
  }

  /** Changes the state of an import, unless the player has dismissed it meanwhile. */
  const note = (id: string, state: TwitchImport) =>
    importer.update(id, ({ twitchImport }) =>
      twitchImport ? { twitchImport: defined({ outputPath: twitchImport.outputPath, ...state }) } : undefined,
    )

  // Makes the callback that a download calls with its share, from 0 to 1. It limits how often the
  // share is shown and also serves as the place where a running download notices that its import
  // is gone.
  function progressNotes(id: string, signal: AbortSignal) {
    let told = { share: 0, atMs: 0 }
    return (share: number) => {
      if (!index.get(id)?.twitchImport) return halt(id) // another recording of the stream has come meanwhile
      if (signal.aborted || share - told.share < PROGRESS_STEP || Date.now() - told.atMs < PROGRESS_MS) return
      // From 0.25 told at one moment, 0.255 is held back as too small a step, and 0.27 is held
      // back too if it comes within the same second.
      told = { share, atMs: Date.now() }
      // Rounded to three decimals: 0.12345 is shown as 0.123.
      importer.showProgress(id, 'twitchImport', Math.round(share * 1000) / 1000)
    }
  }

  // One attempt from start to end. It returns normally when the import is done, no longer needed
  // or put off because the stream is live; any other outcome is thrown for `attempt` to sort out.
  async function importVideo(vod: VodRecord, attempts: number, signal: AbortSignal) {
    const { id, sessionClientId, streamStartedMs: startedMs } = vod
    const ffmpeg = ffmpegPath()
    // Neither a missing start time nor a missing ffmpeg is waited for, so the import ends here
    // without further attempts.
    if (startedMs === null || !ffmpeg) throw new ImportProblem('failed')
    const archive = await archiveOf({ sessionClientId, startedMs })
    // The import may have been dropped during the request. Going on would set a timer again that
    // `halt` has just cleared.
    signal.throwIfAborted()
    if (archive?.status === 'LIVE') {
      // Looking at a live stream does not count: attempt 3 is stored as 2, and the next look is
      // the third again.
      await note(id, { state: 'waiting', attempts: attempts - 1 })
      return schedule(id, RECHECK_MS)
    }
    const { videoId, createdAtMs, durationSec } = videoOf(archive)
    await importer.update(id, { platform: 'twitch', twitchVideoId: videoId })
    // The length in the playlist comes first; the archive's own length fills in when the playlist
    // gives none.
    const { variantUrl, bitsPerSec, totalSec = durationSec ?? undefined, mutedSec } = await resolve(videoId)
    signal.throwIfAborted()

    await makeFolder(folder)
    const fileName = `Stream ${captureTimestamp(new Date(startedMs))}.mp4`
    // A path kept from an earlier attempt is used again, so repeated attempts do not scatter files
    // under several names.
    const output = vod.twitchImport?.outputPath ?? freePath(folder, fileName)
    // The path is stored before the download begins, so that `drop` can find the partial file even
    // after a restart.
    await note(id, { state: 'downloading', attempts, progress: 0, outputPath: output })
    // Zero silenced seconds are stored as no value.
    await importer.update(id, { twitchMutedSec: mutedSec || undefined })
    console.log(`[vod-twitch] downloading ${videoId} for ${id}`)
    const onProgress = progressNotes(id, signal)
    await download({ ffmpegPath: ffmpeg, playlistUrl: variantUrl, output, totalSec, bitsPerSec, signal, onProgress })

    // Read again, because the download takes long and a recording may have reached the record
    // meanwhile. A record that has disappeared also counts as not needed.
    const now = index.get(id)
    const isNeeded = now?.segments.length === 0 && !signal.aborted
    // After an abort the field is left alone: `drop` has dealt with it, or `stop` wants it kept
    // for `resume` to find.
    if (!signal.aborted) await importer.update(id, { twitchImport: undefined })
    if (!isNeeded) {
      await rm(output, { force: true })
      return undefined
    }
    if (mutedSec >= TOLD_MUTED_SEC) {
      // From 60 s up to just under 90 s this gives 1 and the text for a single minute; 90 s gives
      // 2.
      const minutes = Math.round(mutedSec / 60)
      const { muted, mutedOneMinute } = texts().streams
      notify(minutes === 1 ? mutedOneMinute : muted.replace('{minutes}', `${minutes}`))
    }
    // An archive created 10 minutes before the noted start moves the start back to its creation.
    // With 20 seconds between them, the noted start stays.
    const beganEarlier = createdAtMs !== null && startedMs - createdAtMs > START_SLACK_MS
    await importer.importRecording(output, {
      sessionClientId,
      startedMs: beganEarlier ? createdAtMs : startedMs,
      endedMs: now.streamEndedMs ?? undefined,
    })
    return undefined
  }

  /** Waits for another attempt, or tells the player why there is none. */
  async function settleFailure(id: string, attempts: number, error: unknown) {
    // The first attempt leads to a pause of 5 minutes, the fourth to one of 60. After the fifth
    // there is no entry left, and the import fails.
    const pauseMs = PAUSES_MS[attempts - 1]
    const reason = problemOf(error) ?? (pauseMs === undefined ? 'failed' : undefined)
    if (reason === undefined) {
      console.log(`[vod-twitch] import of ${id} from Twitch will be tried again: ${messageOf(error)}`)
      await note(id, { state: 'waiting', attempts })
      return schedule(id, pauseMs ?? 0)
    }
    console.warn(`[vod-twitch] import of ${id} from Twitch failed: ${reason}`)
    // The failed state stays on the record, so that `retry` still has something to start from.
    await note(id, { state: 'failed', attempts, reason })
    return notify(texts().twitchImports[reason])
  }

  // The only way into `importVideo`. It checks everything again when the timer fires, since the
  // record, the player's wish and the account may have changed during the wait.
  async function attempt(id: string) {
    const vod = index.get(id)
    if (isStopped || running.has(id) || !vod?.twitchImport || vod.twitchImport.state === 'failed') return
    if (vod.segments.length > 0 || !isWanted()) return drop(id)
    // The service tells of a stream only to who streamed it.
    if (vod.accountKey !== undefined && vod.accountKey !== accountKey()) return schedule(id, RECHECK_MS)
    const attempts = vod.twitchImport.attempts + 1
    const stopping = new AbortController()
    running.set(id, stopping)
    try {
      await importVideo(vod, attempts, stopping.signal)
    } catch (error) {
      // An aborted attempt was ended on purpose, so its error is neither noted nor told to the
      // player.
      if (!stopping.signal.aborted) await settleFailure(id, attempts, error)
    } finally {
      running.delete(id)
    }
  }

  /** Whether another recording already contains this stream: one may go on through several streams. */
  const isInAnother = (startedMs: number) =>
    index.list().some(({ segments }) => wallMsToVodOffsetStrict(segments, startedMs) !== undefined)

  // Picks streams whose stop nobody reported, for instance because the program was not running. A
  // dismissed import, a live stream or one covered by another recording is left out.
  const wasUnseen = ({ twitchImport, twitchImportDismissed, segments, streamStartedMs, sessionClientId }: VodRecord) =>
    !twitchImport &&
    !twitchImportDismissed &&
    segments.length === 0 &&
    streamStartedMs !== null &&
    Date.now() - streamStartedMs < MAX_UNSEEN_MS &&
    !isLive(sessionClientId) &&
    !isInAnother(streamStartedMs)

  return {
    async streamStarted({ sessionClientId }) {
      const id = vodIdOf(sessionClientId)
      const pending = index.get(id)?.twitchImport
      // A failed import is left as it is.
      if (!pending || pending.state === 'failed') return
      console.log(`[vod-twitch] stream ${id} is live again; its Twitch import waits for the real stop`)
      // Dropped without the mark of a dismissal, so the next `streamStopped` can begin a new
      // import.
      await drop(id)
    },
    async streamStopped({ sessionClientId }, isRecording) {
      const vod = index.get(vodIdOf(sessionClientId))
      // A record that already has an import, even a failed one, is not begun a second time.
      if (isRecording || isStopped || !isWanted() || !vod || vod.segments.length > 0 || vod.twitchImport) return
      console.log(`[vod-twitch] stream ${vod.id} was not recorded; importing it from Twitch`)
      await begin(vod, FIRST_ATTEMPT_MS)
    },
    async resume() {
      for (const vod of index.list()) {
        const { id, twitchImport } = vod
        // Takes up imports that an earlier run left waiting or downloading. Failed ones wait for
        // `retry`.
        if (twitchImport && twitchImport.state !== 'failed' && !timers.has(id)) schedule(id, LAUNCH_DELAY_MS)
        if (!isWanted() || !wasUnseen(vod)) continue
        console.log(`[vod-twitch] stream ${id} ended unseen and was not recorded; importing it from Twitch`)
        await begin(vod, LAUNCH_DELAY_MS)
      }
    },
    async retry(id) {
      if (!index.get(id)?.twitchImport) return false
      // The attempt under way already does what was asked.
      if (running.has(id)) return true
      // The count starts again at 0, which gives the full row of pauses once more.
      await note(id, { state: 'waiting', attempts: 0 })
      schedule(id, 0)
      return true
    },
    dismiss: (id) => drop(id, { twitchImportDismissed: true }),
    stop() {
      // Set before halting, so that nothing is scheduled afterwards. The records keep their state
      // for the next `resume`.
      isStopped = true
      // The ids are copied into an array first, because `halt` removes entries from `timers`.
      for (const id of [...timers.keys(), ...running.keys()]) halt(id)
    },
  }
}
