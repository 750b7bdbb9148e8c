import { media } from '../../shared/bridge/media.ts'
import { nameOfForeground } from '../../shared/game-title.ts'
import { MEDIA_PATH_START } from '../../shared/media-url.ts'
import { vodGameSpans } from '../../shared/vod-timeline.ts'
import { createChosenGames } from '../capture/games/chosen-games.ts'
import { createGameCatalogue } from '../capture/games/game-catalogue.ts'
import { createGameIconStore } from '../capture/games/game-icon-store.ts'
import { loadKeyBindings, nameOfKeys } from '../capture/input/key-bindings.ts'
import { makeFolder } from '../files/folders.ts'
import { recordsWritten } from '../files/json-file.ts'
import { mediaFolders } from '../files/media-folders.ts'
import { createClipLibrary } from '../library/clip-library.ts'
import { createMediaHandlers } from '../library/media-handlers.ts'
import { createMediaTools } from '../media/tool/media-tools.ts'
import { killAllMediaJobs } from '../media/tool/run-process.ts'
import { createServiceApi } from '../service/service-api.ts'
import { startService } from '../shell/start/start-service.ts'
import { followMovedRecordings } from '../streams/vods/moved-recordings.ts'
import { createVodIndex } from '../streams/vods/vod-index.ts'
import { vodCutMarkers, vodMomentMarkers } from '../streams/vods/vod-markers.ts'
import type { Host } from './host.ts'

export type LibraryPart = ReturnType<typeof createLibraryPart>

/** The player's clips and screenshots, and the names and icons of their games. */
export function createLibraryPart({ runtime, configuration, settings, texts, tokens, account }: Host) {
  const { app, bridge, dialogs, pages, system } = runtime
  const { serviceUrl, genericIcons } = configuration
  const { accessToken, accountKey } = tokens

  const service = createServiceApi({ serviceUrl, accessToken, session: tokens.session, renewed: tokens.renewed })
  const gameCatalogue = createGameCatalogue(service)
  const gameIcons = createGameIconStore({
    userDataFolder: app.folders.userData,
    catalogue: gameCatalogue,
    canShare: account.hasAccount,
    onChanged: () => bridge.send(media.onGameIconsChanged, undefined),
    genericIcons,
  })
  const chosenGames = createChosenGames(settings)

  const folders = mediaFolders(app.folders)
  const mediaTools = createMediaTools(app.folders)
  const ffmpegPath = () => mediaTools.find()[0]
  const vodIndex = createVodIndex({ userData: app.folders.userData })
  const library = createClipLibrary({
    folders,
    userData: app.folders.userData,
    tempFolder: app.folders.temp,
    locale: app.locale,
    settings,
    ffmpegPath,
    isToolSafe: mediaTools.areSafe,
    accountKey,
    games: { ...chosenGames, nameOfWindow: nameOfForeground, canonicalName: gameCatalogue.resolveGameName },
    chooseFolders: () => dialogs.open({ title: texts().folders.addClips, kind: 'folder' }),
    service,
    onUploadProgress: (progress) => bridge.send(media.onUploadProgress, progress),
    vods: {
      list: vodIndex.list,
      followMoved: () => followMovedRecordings(vodIndex, [folders.vods, app.folders.videos]),
      markers: vodMomentMarkers,
      cutMarkers: vodCutMarkers,
      gameSpans: vodGameSpans,
    },
  })
  library.onLibraryChanged(() => bridge.send(media.onLibraryChanged, undefined))
  pages.serve(MEDIA_PATH_START, library.serveMedia)

  const handlers = {
    media: createMediaHandlers({
      library,
      gameIcons: gameIcons.localIcons,
      system,
      makeFolder,
      captureHotkeyName: () => nameOfKeys(loadKeyBindings(settings.read()).capture),
    }),
  }
  return {
    library,
    vodIndex,
    folders,
    ffmpegPath,
    findMediaTools: mediaTools.find,
    service,
    gameCatalogue,
    gameIcons,
    chosenGames,
    async start() {
      await startService('[startup] the clip library could not start', library.start)
      void mediaTools.fetchNewer()
    },
    stops: {
      library: library.stop,
      mediaJobs: killAllMediaJobs,
      records: recordsWritten,
    },
    handlers,
  }
}
