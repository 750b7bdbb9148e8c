import { createNews } from '../../shared/news.ts'
import type { LibraryClip, LibrarySummary, ScreenshotRecord, UploadProgress } from '../../shared/records/library.ts'
import type { CameraTracks } from '../files/camera-tracks.ts'
import type { MediaFolders } from '../files/media-folders.ts'
import type { ServiceApi } from '../service/service-api.ts'
import { createAutomaticClips, type AutomaticClips } from './captures/automatic-clips.ts'
import { createNewCaptures, type NewCaptures } from './captures/new-captures.ts'
import { createClipRecords } from './clip-records.ts'
import { createLibraryCloud } from './cloud/library-cloud.ts'
import type { TransferHandlers } from './cloud/transfer-handlers.ts'
import { type ClipEdits, createClipEdits } from './edits/clip-edits.ts'
import { createFilmstrips, type Filmstrips } from './edits/filmstrips.ts'
import { createVodCuts } from './edits/vod-cuts.ts'
import type { GameNames, LibraryCore, LibrarySettings, LocalCore } from './library-core.ts'
import { createClipCache } from './list/clip-cache.ts'
import { createClipFolders, type ClipFolders } from './list/clip-folders.ts'
import type { ClipList } from './list/clip-list.ts'
import { createLibraryList } from './list/library-list.ts'
import { createProcessingJobs } from './list/processing.ts'
import { createMediaFiles, createWatchedFiles } from './media-files.ts'
import { createPathAccess } from './path-access.ts'
import { createClipRewrites } from './rewrites/clip-rewrites.ts'
import { createEditLocks } from './rewrites/edit-locks.ts'
import { createKeptOriginals } from './rewrites/kept-originals.ts'
import { createRecordCapture } from './screenshots/record-capture.ts'
import { createScreenshotIndex, type ScreenshotIndex } from './screenshots/screenshot-index.ts'
import { createScreenshots, type Screenshots } from './screenshots/screenshots.ts'
import type { MedalPlaces } from './sources/medal/medal-clips.ts'
import { createFileFacts } from './sources/video-files.ts'
import { noStreamVods, type StreamVods } from './sources/vod-clips.ts'

export interface ClipLibraryOptions {
  folders: MediaFolders
  /** Indexes, manifests and the links to the cloud live here. */
  userData: string
  tempFolder: string
  settings: LibrarySettings
  /** Nothing when this machine has no media tool. */
  ffmpegPath: () => string | undefined
  /** Whether the media tool is new enough to read films from others. */
  isToolSafe?: () => boolean
  /** Nothing while nobody is signed in. */
  accountKey: () => string | undefined
  games: GameNames
  /** Asks the player for folders of clips. */
  chooseFolders: () => Promise<readonly string[]>
  service: ServiceApi
  onUploadProgress: (progress: UploadProgress) => void
  vods?: StreamVods
  medalPlaces?: MedalPlaces
  /** For dates in titles, such as "en-US". */
  locale?: string
  now?: () => number
}

/** The player's clips and screenshots on this machine: found, listed, edited and kept safe. */
export interface ClipLibrary
  extends
    Pick<ClipList, 'getClips' | 'getPendingClips'>,
    ClipEdits,
    ClipFolders,
    Pick<Filmstrips, 'getTrimFilmstrip' | 'getFilmstripWindow'>,
    Screenshots {
  /** Puts right what the last run left half done, then lists and watches the folders. */
  start(): Promise<void>
  stop(): Promise<void>
  /** The player has signed in, or has a new token for the service. */
  sessionAvailable(): Promise<void>
  /** Scans all sources again. */
  scan(): Promise<LibrarySummary>
  getConsent(): 'enabled' | 'declined' | 'undecided'
  setConsent(enabled: boolean): Promise<LibrarySummary>
  /** To be called after every file written into the clips folder. */
  onClipWritten(): Promise<void>
  onLibraryChanged(listener: () => void): () => void
  recordCapture: ReturnType<typeof createRecordCapture>
  onSnipRecorded(listener: (screenshot: ScreenshotRecord) => void): () => void
  /** Whether the client may see a file: only screenshots, and finished files in a listed folder. */
  mayShow(path: string): Promise<boolean>
  /** Whether a clip is being watched, edited or read, so that its files should stay for now. */
  isInUse(clipId: string, files: readonly string[]): boolean
  /** Ends whatever runs on a clip, and waits until it has let go of its files. */
  endWorkOn(clipId: string): Promise<void>
  /** The file names of the clips that something is known of, also of those that are gone. */
  knownFileNames(): readonly string[]
  /** Where screenshots go now. */
  screenshotsFolder(): string
  /** Answers the page server's requests below "/media/". */
  readonly serveMedia: ReturnType<typeof createMediaFiles>
  /** What the page asks of the library and the service together. */
  readonly transfers: TransferHandlers
  readonly newCaptures: NewCaptures
  readonly processing: ReturnType<typeof createProcessingJobs>
  readonly automaticClips: AutomaticClips
  readonly screenshots: ScreenshotIndex
  readonly cameraTracks: CameraTracks
}

export function createClipLibrary(options: ClipLibraryOptions): ClipLibrary {
  const { accountKey, folders, settings, userData, ffmpegPath, locale, vods = noStreamVods, now = Date.now } = options
  const { tell: changed, listen: onLibraryChanged } = createNews()
  const snips = createNews<ScreenshotRecord>()
  const screenshotsFolder = () => settings.read().screenshotsFolder ?? folders.screenshots
  const clips = createClipCache()
  const watchedFiles = createWatchedFiles(now)
  const processing = createProcessingJobs({ now })
  const facts = createFileFacts(ffmpegPath)

  const local: LocalCore = {
    ...createClipRecords(options),
    folders,
    settings,
    clips,
    tempFolder: options.tempFolder,
    locks: createEditLocks(),
    access: createPathAccess({ screenshotsFolder }),
    games: options.games,
    accountKey,
    ffmpegPath,
    isToolSafe: options.isToolSafe ?? (() => true),
    now,
    changed,
    durationOf,
    written,
  }
  const originals = createKeptOriginals(local)
  const cloud = createLibraryCloud(local, {
    service: options.service,
    onUploadProgress: options.onUploadProgress,
    userData,
    originals,
    processing,
    listScreenshots: () => screenshots.getScreenshots(),
  })
  const core: LibraryCore = { ...local, cloud: cloud.copies }

  const screenshotIndex = createScreenshotIndex({ userData, accountKey, onMoved: core.ledger.move })
  const screenshots = createScreenshots(core, screenshotIndex, screenshotsFolder)
  const vodCuts = createVodCuts(core, vods, locale)
  const filmstrips = createFilmstrips(core, vodCuts)
  const rewrites = createClipRewrites(core, originals, filmstrips)
  const list = createLibraryList(core, {
    originals,
    rewrites,
    processing,
    facts,
    screenshotsFolder,
    vods,
    medalPlaces: options.medalPlaces,
    locale,
  })
  const edits = createClipEdits(core, {
    originals,
    rewrites,
    filmstrips,
    vodCuts,
    processing,
    sourceTitles: list.sourceTitles,
  })

  async function written() {
    await list.refreshAndTell()
    cloud.copies.replaceStale()
  }

  async function durationOf({ id, filePath, durationSec = 0 }: LibraryClip) {
    if (durationSec > 0) return durationSec
    const measured = await facts.measuredDuration(filePath)
    // The clip may have been edited meanwhile.
    if (measured && !clips.find(id)?.durationSec) clips.update(id, { durationSec: measured })
    return measured ?? 0
  }

  async function scan() {
    await list.refresh()
    cloud.copies.heal()
    return list.summary()
  }

  return {
    ...edits,
    ...screenshots,
    ...createClipFolders({ settings, chooseFolders: options.chooseFolders, scan }),
    getTrimFilmstrip: filmstrips.getTrimFilmstrip,
    getFilmstripWindow: filmstrips.getFilmstripWindow,
    getClips: list.getClips,
    getPendingClips: list.getPendingClips,
    async start() {
      processing.onChange(changed)
      await scan()
      changed()
    },
    async stop() {
      list.stopWatching()
      await core.deleted.forget()
    },
    sessionAvailable() {
      changed() // the lists depend on who is signed in
      return cloud.copies.sessionAvailable()
    },
    scan,
    getConsent: () => settings.read().clipsConsent ?? 'undecided',
    async setConsent(enabled) {
      await settings.update(() => ({ clipsConsent: enabled ? 'enabled' : 'declined' }))
      return scan()
    },
    onClipWritten: written,
    onLibraryChanged,
    recordCapture: createRecordCapture(core, screenshotIndex, screenshotsFolder, snips.tell),
    onSnipRecorded: snips.listen,
    mayShow: core.access.isAllowed,
    isInUse: (clipId, files) => core.locks.isInUse(clipId) || files.some(watchedFiles.isWatched),
    endWorkOn: core.locks.cancel,
    knownFileNames: core.index.fileNames,
    screenshotsFolder,
    serveMedia: createMediaFiles(core.access, watchedFiles.note),
    transfers: cloud.handlers,
    newCaptures: createNewCaptures(core, options.service),
    processing,
    automaticClips: createAutomaticClips(core, edits.deleteClip),
    screenshots: screenshotIndex,
    cameraTracks: core.cameraTracks,
  }
}
