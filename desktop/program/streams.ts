/*
 * Connects the source of stream states with the journal of streams, the import of their
 * recordings, the social scans and the export of clips. Moments and game changes from the capture
 * part become stream notes, finished imports go on to the social scans, and news of both sessions
 * and found recordings is sent to the page. The pieces refer to each other through callbacks, so
 * the order in which they are made matters. Nothing is coordinated until `start` has run, and
 * `stops` ends the coordinator before the export.
 */
import { exportFamily } from '../../shared/bridge/exports.ts'
import { vod } from '../../shared/bridge/vod.ts'
import { createNews } from '../../shared/news.ts'
import type { VodRecord } from '../../shared/records/vod.ts'
import { streamLeadMs } from '../capture/events/offsets.ts'
import { isOwn } from '../library/library-core.ts'
import { vodClipId } from '../library/sources/vod-clips.ts'
import { startService } from '../shell/start/start-service.ts'
import { createExportHandlers } from '../streams/export/export-handlers.ts'
import { createExportRun } from '../streams/export/export-run.ts'
import { createStreamSessions } from '../streams/sessions/stream-sessions.ts'
import { createFoundRecordings } from '../streams/vods/found-recordings.ts'
import { createRecordingImport } from '../streams/vods/recording-import.ts'
import { createStreamNotes } from '../streams/vods/stream-notes.ts'
import { createVodCoordinator } from '../streams/vods/vod-coordinator.ts'
import { createVodHandlers } from '../streams/vods/vod-handlers.ts'
import type { CapturePart } from './capture.ts'
import type { Host } from './host.ts'
import type { LibraryPart } from './library.ts'
import type { ObsPart } from './obs.ts'
import { createSocialScans } from './social-scans.ts'

export type StreamsPart = ReturnType<typeof createStreamsPart>

/** Follows the player's streams, and turns their recordings into clips to cut from. */
export function createStreamsPart(
  host: Host,
  libraryPart: LibraryPart,
  { source }: ObsPart,
  { following, onMoment }: CapturePart,
) {
  const { runtime, configuration, settings, texts, tokens } = host
  const { library, vodIndex: index, folders, ffmpegPath, service } = libraryPart
  const { app, bridge, dialogs, notices, system } = runtime
  const { userData } = app.folders
  const notify = (body: string) => notices.show({ title: 'Kestova', body })
  const refreshLibrary = () => void library.onClipWritten()
  const vodExported = createNews()

  const importer = createRecordingImport({
    index,
    settings: settings.vodSettings,
    ffmpegPath,
    userData,
    accountKey: tokens.accountKey,
    // `sessions` is made further down and needs this importer itself. The arrow functions here and
    // at `upload` put off the access; passing `sessions.storyOf` directly would throw, as the
    // constant is not set yet.
    storyOf: (record) => sessions.storyOf(record),
    isLive(sessionClientId) {
      // Both must hold: while session B is streaming, a recording of session A is not live, and
      // neither is B's own once streaming has ended.
      const status = source.status()
      return status.streaming && status.sessionClientId === sessionClientId
    },
    upload: (id) => sessions.uploadVodMoments(id),
    notify,
    texts,
  })
  importer.onUpdated((record) => bridge.send(vod.onSessionUpdated, record))
  const sessions = createStreamSessions({
    userData,
    index,
    importer,
    service,
    accountKey: tokens.accountKey,
    killCounts: () => settings.get('autoClipKillCounts'),
    twitch: {
      addresses: configuration.twitch,
      // Read anew at each call, so a changed setting counts without a restart.
      isWanted: () => settings.vodSettings().importFromTwitch,
      ffmpegPath,
      folder: folders.vods,
      notify,
      texts,
    },
  })
  const { journal, twitchImports } = sessions
  const socialScans = createSocialScans(host, libraryPart, {
    update: importer.update,
    showProgress: importer.showProgress,
    // Social scans take a stream as running for as long as the journal has an active session,
    // whereas `isLive` above asks the source.
    isStreaming: () => journal.activeSessionId() !== null,
  })
  importer.onReady(({ id }) => socialScans.noteReady(id))
  const found = createFoundRecordings({
    index,
    importer,
    // Undefined while stream capture is switched off, so that there is no folder to search. The
    // source is asked each time, as its record directory can change.
    folder: () => (settings.streamCapture().captureEnabled ? source.status().recordDirectory : undefined),
    // Unlike `isLive`, this does not ask for `streaming`: a session that the source still names
    // counts as open even after its stream has ended.
    isOpen: (sessionClientId) => source.status().sessionClientId === sessionClientId,
    // Streams without a start time are dropped, and the rest get `startedMs` as a plain number. Of
    // two streams with null and 5000, only the second is passed on.
    journaled: async () =>
      (await journal.list()).flatMap(({ startedMs, ...stream }) =>
        startedMs === null ? [] : { ...stream, startedMs },
      ),
  })
  found.onChanged((recordings) => bridge.send(vod.onFoundRecordings, recordings))
  const notes = createStreamNotes({
    journal,
    leadMs: streamLeadMs,
    currentGame: following.currentGame,
    heldGameWindow: following.heldGameWindow,
  })
  // Subscribed while the parts are being made, before any of them is started, so that early
  // moments and game changes are not missed.
  onMoment(({ owGameId, moment }) => notes.noteMoment(owGameId, moment))
  following.onGameChanged(() => void notes.noteGame())
  const exportRun = createExportRun()
  const coordinator = createVodCoordinator({
    source,
    index,
    importer,
    found,
    notes,
    sessions,
    socialScans,
    settings: settings.vodSettings,
    // A recording is in use if a single one of these says so. The library is asked about the clip
    // that stands for the recording and about the path of each segment, since one recording can
    // consist of several files.
    isInUse: (record: VodRecord) =>
      importer.isImporting(record.id) ||
      socialScans.isScanning(record.id) ||
      exportRun.isRunning() || // it may read any recording
      library.isInUse(
        vodClipId(record),
        record.segments.map(({ path }) => path),
      ),
    refreshLibrary,
  })
  source.onStatusChanged(({ state }) => {
    // Connecting alone does not lead to a scan; the folder must have moved as well. The scan is
    // not awaited.
    if (state === 'connected' && found.hasMoved()) void coordinator.scanFolder()
  })

  return {
    onVodExported: vodExported.listen,
    async start() {
      // Awaited first, so that `adoptModels` has had its chance to set the search mode before the
      // coordinator begins.
      await startService('[vod] social moments are not looked for', socialScans.adoptModels)
      coordinator.start()
    },
    stops: {
      // The promise of the export is handed back, so that `stopServices` can wait for it within
      // its limit for farewells.
      streams() {
        coordinator.stop()
        return exportRun.stop()
      },
    },
    handlers: {
      export: createExportHandlers({
        library: {
          ...library,
          // Stands after the spread on purpose, as it must win over a library member of the same
          // name. Clips that are not the player's own get no manifest.
          manifestOf: (clip) => (isOwn(clip) ? library.readManifest(clip.filePath) : undefined),
          // The clip id is derived from the record, so the way back is a search through the index.
          // Undefined if no recording has this id.
          vodFor: (clipId) => index.list().find((record) => vodClipId(record) === clipId),
        },
        exportRun,
        ffmpegPath,
        dialogs,
        texts,
        system,
        videosFolder: app.folders.videos,
        onProgress: (progress) => bridge.send(exportFamily.onProgress, progress),
        onVodExported: vodExported.tell,
      }),
      vod: createVodHandlers({
        index,
        importer,
        found,
        coordinator,
        twitchImports,
        socialScans,
        settings,
        // The library knows a recording by its clip id, not by the id of its record.
        endWorkOn: (record) => library.endWorkOn(vodClipId(record)),
        refreshLibrary,
        notify,
        texts,
      }),
    },
  }
}
