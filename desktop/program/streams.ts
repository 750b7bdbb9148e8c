import { exportFamily } from '../../shared/bridge/exports.ts'
import { obs } from '../../shared/bridge/obs.ts'
import { vod } from '../../shared/bridge/vod.ts'
import type { VodRecord } from '../../shared/records/vod.ts'
import { streamLeadMs } from '../capture/events/offsets.ts'
import { isOwn } from '../library/library-core.ts'
import { vodClipId } from '../library/sources/vod-clips.ts'
import { startService } from '../shell/start/start-service.ts'
import { createExportHandlers } from '../streams/export/export-handlers.ts'
import { createExportRun } from '../streams/export/export-run.ts'
import { createBroadcastMemory } from '../streams/obs/broadcast-memory.ts'
import { createObsBridge } from '../streams/obs/obs-bridge.ts'
import { createObsCredentialStore } from '../streams/obs/obs-credentials.ts'
import { createObsHandlers } from '../streams/obs/obs-handlers.ts'
import { readObsWebSocketConfig } from '../streams/obs/obs-settings.ts'
import { createStreamSessions } from '../streams/sessions/stream-sessions.ts'
import { createFoundRecordings } from '../streams/vods/found-recordings.ts'
import { createRecordingImport } from '../streams/vods/recording-import.ts'
import { createStreamNotes } from '../streams/vods/stream-notes.ts'
import { createVodCoordinator } from '../streams/vods/vod-coordinator.ts'
import { createVodHandlers } from '../streams/vods/vod-handlers.ts'
import type { Host } from './host.ts'
import type { LibraryPart } from './library.ts'
import { createSocialScans } from './social-scans.ts'

interface PlayedGames {
  /** Nothing while no game is played. */
  currentGame: () => Promise<string | undefined>
  heldGameWindow: () => { title: string } | undefined
}

export type StreamsPart = ReturnType<typeof createStreamsPart>

/** Follows the player's streams, and turns their recordings into clips to cut from. */
export function createStreamsPart(
  host: Host,
  libraryPart: LibraryPart,
  { currentGame, heldGameWindow }: PlayedGames,
  onVodExported: () => void,
) {
  const { runtime, configuration, settings, texts, tokens, mainWindow } = host
  const { library, vodIndex: index, folders, ffmpegPath, service } = libraryPart
  const { app, bridge, dialogs, notices, secrets, system } = runtime
  const { userData } = app.folders
  const notify = (body: string) => notices.show({ title: 'Kestova', body })
  const refreshLibrary = () => void library.onClipWritten()

  const credentials = createObsCredentialStore({ folder: userData, secrets })
  const source = createObsBridge({
    settings: settings.streamCapture,
    readConfig: readObsWebSocketConfig,
    credentials,
    memory: createBroadcastMemory({ folder: userData }),
    texts,
  })
  source.onStatusChanged((status) => bridge.send(obs.onStatusChanged, status))
  source.onHealthWarning((warning) => {
    bridge.send(obs.onHealthWarning, warning)
    notices.show({
      title: 'Kestova',
      body: warning.message,
      onClick() {
        void mainWindow.bringForward()
        bridge.send(obs.onHealthWarningClicked, warning.kind)
      },
    })
  })

  const importer = createRecordingImport({
    index,
    settings: settings.vodSettings,
    ffmpegPath,
    userData,
    accountKey: tokens.accountKey,
    storyOf: (record) => sessions.storyOf(record),
    isLive(sessionClientId) {
      const status = source.status()
      return status.streaming && status.sessionClientId === sessionClientId
    },
    upload: (id) => sessions.uploadVodMoments(id),
    notify,
    texts,
    onReady: ({ id }) => socialScans.noteReady(id),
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
    isStreaming: () => journal.activeSessionId() !== null,
  })
  const found = createFoundRecordings({
    index,
    importer,
    folder: () => (settings.streamCapture().captureEnabled ? source.status().recordDirectory : undefined),
    isOpen: (sessionClientId) => source.status().sessionClientId === sessionClientId,
    journaled: async () =>
      (await journal.list()).flatMap(({ startedMs, ...stream }) =>
        startedMs === null ? [] : { ...stream, startedMs },
      ),
  })
  found.onChanged((recordings) => bridge.send(vod.onFoundRecordings, recordings))
  const notes = createStreamNotes({ journal, leadMs: streamLeadMs, currentGame, heldGameWindow })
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

  return {
    noteMoment: notes.noteMoment,
    noteGame: () => void notes.noteGame(),
    isStreaming: () => source.status().streaming,
    /** The stream's recording holds everything that automatic clips would show. */
    pausesAutoClips() {
      const { recording, streaming } = source.status()
      return recording && streaming && settings.get('autoClipPauseDuringVod')
    },
    async start() {
      await startService('[vod] social moments are not looked for', socialScans.adoptModels)
      coordinator.start()
      await startService('[obs] the streaming program cannot be followed', source.start)
    },
    stops: {
      streams() {
        coordinator.stop()
        source.stop()
        return exportRun.stop()
      },
    },
    handlers: {
      export: createExportHandlers({
        library: {
          ...library,
          manifestOf: (clip) => (isOwn(clip) ? library.readManifest(clip.filePath) : undefined),
          vodFor: (clipId) => index.list().find((record) => vodClipId(record) === clipId),
        },
        exportRun,
        ffmpegPath,
        dialogs,
        texts,
        system,
        videosFolder: app.folders.videos,
        onProgress: (progress) => bridge.send(exportFamily.onProgress, progress),
        onVodExported,
      }),
      obs: createObsHandlers({ bridge: source, credentials, settings }),
      vod: createVodHandlers({
        index,
        importer,
        found,
        coordinator,
        twitchImports,
        socialScans,
        settings,
        endWorkOn: (record) => library.endWorkOn(vodClipId(record)),
        refreshLibrary,
        notify,
        texts,
      }),
    },
  }
}
