import { existsSync } from 'node:fs'
import { mkdir } from 'node:fs/promises'
import type { LibraryClip, LibrarySummary, ScreenshotRecord, UploadProgress } from '../../shared/records/library.ts'
import { cameraTracks } from '../files/camera-tracks.ts'
import type { MediaFolders } from '../files/media-folders.ts'
import { readMp4Duration } from '../media/mp4-boxes.ts'
import { probeStreams } from '../media/probe-streams.ts'
import { hasDesktopCapture } from '../platform/desktop-capture.ts'
import { createAudioEdits, type AudioEdits } from './audio-edits.ts'
import { createAutomaticClips, type AutomaticClips } from './automatic-clips.ts'
import { createCameraBurns, type CameraBurns } from './camera-burns.ts'
import { createClipCache } from './clip-cache.ts'
import { createClipCopies, type ClipCopies } from './clip-copies.ts'
import { createClipFolders, type ClipFolders } from './clip-folders.ts'
import { createClipIndex } from './clip-index.ts'
import { createClipList, type ClipList } from './clip-list.ts'
import { createClipRewrites } from './clip-rewrites.ts'
import { createClipTexts, type ClipTexts } from './clip-texts.ts'
import { createExperienceNames } from './cloud/experience-names.ts'
import { createLibraryCloud } from './cloud/library-cloud.ts'
import type { ServiceApi } from './cloud/service-api.ts'
import type { TransferHandlers } from './cloud/transfer-handlers.ts'
import { createCloudLedger } from './cloud-ledger.ts'
import { createDeleteClip } from './delete-clip.ts'
import { createEditLocks } from './edit-locks.ts'
import { createFilmstrips, type Filmstrips } from './filmstrips.ts'
import { createFinishCapture } from './finish-capture.ts'
import { createFolderWatchers } from './folder-watchers.ts'
import { createKeptOriginals } from './kept-originals.ts'
import type { GameNames, LibraryCore, LibrarySettings } from './library-core.ts'
import { createClipManifests } from './manifests/manifest-store.ts'
import { createMediaFiles } from './media-files.ts'
import { createNewClips } from './new-clips.ts'
import { createPathAccess } from './path-access.ts'
import { createProcessingJobs } from './processing.ts'
import { createRecordCapture } from './record-capture.ts'
import { createRenderedClips, type RenderedClips } from './rendered-clips.ts'
import { createRevert } from './revert.ts'
import { createScreenshotIndex, type ScreenshotIndex } from './screenshot-index.ts'
import { createScreenshots, type Screenshots } from './screenshots.ts'
import { discordClipsSource } from './sources/discord-clips.ts'
import { medalClipsSource, type MedalPlaces } from './sources/medal/medal-clips.ts'
import { ownClipsSource } from './sources/own-clips.ts'
import { createFileFacts } from './sources/video-files.ts'
import { noStreamVods, vodClipsSource, type StreamVods } from './sources/vod-clips.ts'
import { sweepClipsFolder, sweepOriginalsFolder, sweepStagingFolder } from './start-sweeps.ts'
import { createTrims, type Trims } from './trims.ts'
import { createVodCuts } from './vod-cuts.ts'

export interface ClipLibraryOptions {
  folders: MediaFolders
  /** Indexes, manifests and the links to the cloud live here. */
  userData: string
  tempFolder: string
  settings: LibrarySettings
  /** Nothing when this machine has no media tool. */
  ffmpegPath: () => string | undefined
  /** Nothing while nobody is signed in. */
  accountKey: () => string | undefined
  games: GameNames
  chooseFolders: (title: string) => Promise<readonly string[]>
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
    AudioEdits,
    CameraBurns,
    ClipCopies,
    ClipFolders,
    ClipTexts,
    Pick<Filmstrips, 'getTrimFilmstrip' | 'getFilmstripWindow'>,
    RenderedClips,
    Screenshots,
    Trims {
  /** Puts right what the last run left half done, then lists and watches the folders. */
  start(): Promise<void>
  stop(): Promise<void>
  /** Scans all sources again. */
  scan(): Promise<LibrarySummary>
  getConsent(): 'enabled' | 'declined' | 'undecided'
  setConsent(enabled: boolean): Promise<LibrarySummary>
  hideClip(id: string): Promise<void>
  deleteClip(id: string): Promise<boolean>
  revertClip: ReturnType<typeof createRevert>
  /** Finds out again which stream of a rendered clip holds the microphone alone. */
  reprobeMicTrack(clipPath: string): Promise<void>
  finalizeCapturedClip: ReturnType<typeof createFinishCapture>
  /** To be called after every file written into the clips folder. */
  onClipWritten(): Promise<void>
  onLibraryChanged(listener: () => void): () => void
  recordCapture: ReturnType<typeof createRecordCapture>
  onSnipRecorded(listener: (screenshot: ScreenshotRecord) => void): () => void
  /** Where screenshots go now. */
  screenshotsFolder(): string
  /** Answers the page server's requests below "/media/". */
  readonly serveMedia: ReturnType<typeof createMediaFiles>
  /** Asks the service what a game made by players is called. */
  nameExperience: ReturnType<typeof createExperienceNames>
  /** What the page asks of the library and the service together. */
  readonly transfers: TransferHandlers
  readonly processing: ReturnType<typeof createProcessingJobs>
  readonly automaticClips: AutomaticClips
  readonly screenshots: ScreenshotIndex
  readonly core: LibraryCore
}

export function createClipLibrary(options: ClipLibraryOptions): ClipLibrary {
  const { accountKey, chooseFolders, folders, settings, userData, vods = noStreamVods, now = Date.now } = options
  const openedAt = now()
  const listeners = new Set<() => void>()
  const snipListeners = new Set<(screenshot: ScreenshotRecord) => void>()
  const changed = () => {
    for (const listener of listeners) listener()
  }
  const screenshotsFolder = () => settings.read().screenshotsFolder ?? folders.screenshots

  const clips = createClipCache()
  const core: LibraryCore = {
    folders,
    settings,
    clips,
    tempFolder: options.tempFolder,
    index: createClipIndex({ userData }),
    manifests: createClipManifests({ userData }),
    ledger: createCloudLedger({ userData, accountKey, now }),
    cameraTracks: cameraTracks({ userData }),
    locks: createEditLocks(),
    access: createPathAccess({ screenshotsFolder }),
    games: options.games,
    get cloud() {
      return cloud.copies
    },
    ffmpegPath: options.ffmpegPath,
    now,
    changed,
    durationOf,
    written,
  }
  const originals = createKeptOriginals(core)
  const processing = createProcessingJobs({ now })
  const screenshotIndex = createScreenshotIndex({ userData })
  const cloud = createLibraryCloud(core, {
    service: options.service,
    onUploadProgress: options.onUploadProgress,
    userData,
    originals,
    processing,
    listScreenshots: () => screenshots.getScreenshots(),
  })
  const screenshots = createScreenshots(core, screenshotIndex, screenshotsFolder)

  const filmstrips = createFilmstrips(core)
  const rewrites = createClipRewrites(core, originals, filmstrips)
  const facts = createFileFacts()
  const list = createClipList(core, {
    sources: [
      ownClipsSource(core, originals, facts),
      medalClipsSource(() => settings.read().clipSourceFolders ?? [], facts, options.medalPlaces),
      discordClipsSource(() => settings.read().discordClipFolders ?? [], facts),
      vodClipsSource(vods, facts, options.locale),
    ],
    processing,
    accountKey,
  })

  const audio = createAudioEdits(core, originals, rewrites)
  const newClips = createNewClips(core)
  const deleteClip = createDeleteClip(core, originals, filmstrips)
  const vodCuts = createVodCuts(core, vods, options.locale)

  const watchers = createFolderWatchers({ onChange: () => void refreshAndTell() })
  const watch = () => watchers.watch(async () => [screenshotsFolder(), ...(await list.watchPaths())].filter(existsSync))

  async function refreshAndTell() {
    await getReady()
    await list.refresh()
    await watch() // new folders too
    changed()
  }

  async function written() {
    await refreshAndTell()
    cloud.copies.replaceStale()
  }

  async function durationOf({ id, filePath, durationSec = 0 }: LibraryClip) {
    if (durationSec > 0) return durationSec
    const ffmpeg = options.ffmpegPath()
    const read =
      (await readMp4Duration(filePath)) ?? (ffmpeg ? (await probeStreams(ffmpeg, filePath))?.durationSec : undefined)
    if (read && read > 0) clips.update(id, { durationSec: read })
    return read ?? 0
  }

  let isSwept = false
  let ready = Promise.resolve()
  /** Nothing is listed before the edits that were left half-way are finished or undone. */
  const getReady = () =>
    (ready = ready
      .then(putRight)
      .catch((error: unknown) => console.error('[media] the clips folder could not be put right', error)))

  async function putRight() {
    if (!hasDesktopCapture) return
    try {
      await mkdir(folders.clips, { recursive: true })
    } catch (error) {
      console.warn('[media] the clips folder could not be made', error) // its drive may come later
      return
    }
    const isRecovered = await rewrites.recover()
    if (isSwept) return
    // Only now: later there may be edits whose files look just like those that a crash has left.
    isSwept = true
    if (!isRecovered) return
    await sweepClipsFolder(folders)
    await sweepStagingFolder(folders, openedAt)
    await sweepOriginalsFolder(folders)
  }

  async function scan() {
    await getReady()
    await list.refresh()
    await watch()
    cloud.copies.heal()
    return list.summary()
  }

  return {
    ...audio,
    ...createCameraBurns(core, originals, rewrites),
    ...createClipCopies(core, originals, newClips, audio.setClipMuted),
    ...createClipFolders({ settings, chooseFolders, scan }),
    ...createClipTexts(core, list.sourceTitles),
    ...createRenderedClips(core, originals),
    reprobeMicTrack: rewrites.reprobeMicTrack,
    ...screenshots,
    ...createTrims(core, { rewrites, newClips, vodCuts, filmstrips, setClipMuted: audio.setClipMuted }),
    getTrimFilmstrip: filmstrips.getTrimFilmstrip,
    getFilmstripWindow: filmstrips.getFilmstripWindow,
    getClips: list.getClips,
    getPendingClips: list.getPendingClips,
    deleteClip,
    revertClip: createRevert(core, originals, rewrites),
    finalizeCapturedClip: createFinishCapture(core),
    async start() {
      processing.onChange(changed)
      await scan()
      changed()
    },
    async stop() {
      watchers.stop()
      await core.manifests.flush()
    },
    scan,
    getConsent: () => settings.read().clipsConsent ?? 'undecided',
    async setConsent(enabled) {
      await settings.update(() => ({ clipsConsent: enabled ? 'enabled' : 'declined' }))
      return scan()
    },
    hideClip: (id) =>
      settings.update(({ hiddenClipIds = [] }) => ({ hiddenClipIds: [...new Set([...hiddenClipIds, id])] })),
    onClipWritten: written,
    onLibraryChanged(listener) {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
    recordCapture: createRecordCapture(core, screenshotIndex, screenshotsFolder, (screenshot) => {
      for (const listener of snipListeners) listener(screenshot)
    }),
    onSnipRecorded(listener) {
      snipListeners.add(listener)
      return () => snipListeners.delete(listener)
    },
    screenshotsFolder,
    serveMedia: createMediaFiles(core.access),
    nameExperience: createExperienceNames(options.service),
    transfers: cloud.handlers,
    processing,
    automaticClips: createAutomaticClips(core, deleteClip),
    screenshots: screenshotIndex,
    core,
  }
}
