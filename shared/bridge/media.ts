/*
 * Declares what the page may ask the host about the player's clips and screenshots, and what the
 * host reports back unasked. Nothing is executed here beyond building plain descriptions.
 * `PageApi` turns them into the page's promise-returning functions and subscriptions, and
 * `Handlers` demands a host function for each request but none for the events. Work on a library
 * item starts from the lists of clips and screenshots, whose ids go back in with later edits,
 * uploads and cloud calls. Two change events carry no value, so a listener has to fetch the list
 * again to see what is new.
 */
import type {
  ClipCopy,
  ClipEdit,
  ClipMarker,
  ClipTrim,
  CloudDownload,
  EditRefusal,
  LibraryClip,
  LibrarySummary,
  PendingClip,
  PostGame,
  ScreenshotRecord,
  TrimSection,
  UploadProgress,
  UploadResult,
  UserMarker,
} from '../records/library.ts'
import { event, request } from './define.ts'

/**
 * One entry of the list that `getGameIcons` answers with. `onGameIconsChanged` is declared without
 * a payload, so it cannot hand over entries itself: a page that keeps this list must call
 * `getGameIcons` again after the event, or it goes on showing the old icons. A new field here
 * changes the type of the host's handler and of the page's result together, because both are
 * derived from the one request.
 */
export interface GameIcon {
  name: string
  /**
   * Required and never null by type, so a game without an icon cannot be entered with this field
   * missing; the page may use the value without a null check.
   */
  iconUrl: string
}

/**
 * The names after a channel follow the order of the parameters: `trimClip('c1', 10, 25)` travels
 * as id 'c1', startSec 10, endSec 25. The compiler checks neither their spelling, their order nor
 * their number, so swapping the last two would send 25 as startSec without an error.
 * `removeClipFolder` sends a list instead, and its 2 is checked and counts the optional `kind`. A
 * request of two or more parameters does not compile without names or a count, since otherwise one
 * argument is sent. Ids are plain strings too: `stageClipUpload` takes the clip's,
 * `publishStagedClip` the upload's, `abandonStagedClip` the clip's first.
 */
export const media = {
  getScreenshots: request<() => ScreenshotRecord[]>('media:get-screenshots'),
  getClips: request<() => LibraryClip[]>('media:get-clips'),
  /** Clips that are still being made. */
  getPendingClips: request<() => PendingClip[]>('media:get-pending-clips'),
  /** Whether the player lets Kestova read other programs' clip folders. */
  getConsent: request<() => 'enabled' | 'declined' | 'undecided'>('media:get-consent'),
  setConsent: request<(enabled: boolean) => LibrarySummary>('media:set-consent'),
  scan: request<() => LibrarySummary>('media:scan'),
  deleteScreenshot: request<(id: string) => boolean>('media:delete-screenshot'),
  setScreenshotTitle: request<(id: string, title: string) => ScreenshotRecord | undefined>(
    'media:set-screenshot-title',
    'id',
    'title',
  ),
  setClipTitle: request<(id: string, title: string) => LibraryClip | undefined>('media:set-clip-title', 'id', 'title'),
  setClipGame: request<(id: string, name: string) => { clip: LibraryClip; remembered: boolean } | undefined>(
    'media:set-clip-game',
    'id',
    'name',
  ),
  setScreenshotGame: request<
    (id: string, name: string) => { screenshot: ScreenshotRecord; remembered: boolean } | undefined
  >('media:set-screenshot-game', 'id', 'name'),
  deleteClip: request<(id: string) => boolean>('media:delete-clip'),
  setClipMuted: request<(id: string, muted: boolean) => LibraryClip | undefined>('media:set-clip-muted', 'id', 'muted'),
  trimClip: request<(id: string, startSec: number, endSec: number) => ClipTrim>(
    'media:trim-clip',
    'id',
    'startSec',
    'endSec',
  ),
  trimClipSections: request<(id: string, sections: readonly TrimSection[]) => ClipTrim>(
    'media:trim-clip-sections',
    'id',
    'sections',
  ),
  adoptClipForCaptions: request<(id: string) => ClipCopy>('media:adopt-clip-for-captions'),
  copyReceivedClip: request<(id: string) => ClipEdit>('media:copy-received-clip'),
  setUserMarkers: request<
    (id: string, markers: readonly UserMarker[]) => { ok: true; markers: ClipMarker[] } | EditRefusal
  >('media:set-user-markers', 'id', 'markers'),
  revertClip: request<(id: string) => ClipEdit>('media:revert-clip'),
  setClipMicGain: request<(id: string, gain: number) => ClipEdit>('media:set-clip-mic-gain', 'id', 'gain'),
  removeClipCamera: request<(id: string) => ClipEdit>('media:remove-clip-camera'),
  /** A strip of frames over the whole clip, as a data URL. */
  getTrimFilmstrip: request<(id: string) => string | null>('media:get-trim-filmstrip'),
  getFilmstripWindow: request<(id: string, startSec: number, endSec: number, frames: number) => string | null>(
    'media:get-filmstrip-window',
    'id',
    'startSec',
    'endSec',
    'frames',
  ),
  hideClip: request<(id: string) => boolean>('media:hide-clip'),
  reveal: request<(path: string) => void>('media:reveal'),
  openCaptureFolder: request<() => void>('media:open-capture-folder'),
  locateClipsFolder: request<(kind?: string) => LibrarySummary>('media:locate-clips-folder'),
  getClipFolders: request<(kind?: string) => readonly string[]>('media:get-clip-folders'),
  removeClipFolder: request<(folder: string, kind?: string) => LibrarySummary>('media:remove-clip-folder', 2),
  getCaptureConfig: request<() => { folder: string; hotkeyName: string }>('media:get-capture-config'),
  /** The service makes one post for each `requestKey`, however often it is asked. */
  uploadScreenshot: request<
    (filePath: string, caption: string, game?: PostGame | null, requestKey?: string) => UploadResult
  >('media:upload-screenshot', 'filePath', 'caption', 'game', 'requestKey'),
  uploadClip: request<
    (
      filePath: string,
      caption: string,
      title?: string | null,
      posterSeconds?: number,
      game?: PostGame | null,
      requestKey?: string,
    ) => UploadResult
  >('media:upload-clip', 'filePath', 'caption', 'title', 'posterSeconds', 'game', 'requestKey'),
  stageClipUpload: request<(id: string) => UploadResult>('media:stage-clip-upload'),
  uploadClipToCloud: request<(id: string) => UploadResult>('media:upload-clip-to-cloud'),
  /** The same for automatic uploads, which don't count as the player's wish to keep the clip. */
  importClipToCloud: request<(id: string) => UploadResult>('media:import-clip-to-cloud'),
  uploadScreenshotToCloud: request<(id: string) => UploadResult>('media:upload-screenshot-to-cloud'),
  /** The page hands over the file that the player picked; the bridge turns it into its path. */
  uploadPickedFileToCloud: request<(file: unknown, uploadKey: string, durationSec?: number) => UploadResult>(
    'media:upload-picked-file-to-cloud',
    'filePath',
    'uploadKey',
    'durationSec',
  ),
  cancelPickedUpload: request<(uploadKey: string) => void>('media:cancel-picked-upload'),
  settleCloudCopy: request<(id: string) => UploadResult>('media:settle-cloud-copy'),
  /** The same by the cloud's own id, for clips and screenshots. One that has no file here stays as it is. */
  settleCloudClip: request<(cloudClipId: string) => UploadResult>('media:settle-cloud-clip'),
  pullCloudClip: request<(cloudClipId: string) => { ok: boolean; clipId?: string }>('media:pull-cloud-clip'),
  downloadSharedClips: request<(download?: boolean) => CloudDownload[]>('media:download-shared-clips'),
  downloadCloudClips: request<(cloudClipIds: readonly string[]) => CloudDownload[]>('media:download-cloud-clips'),
  awaitCloudHeal: request<() => void>('media:await-cloud-heal'),
  findCloudCopy: request<(id: string) => { cloudClipId: string | null; checked: boolean }>('media:find-cloud-copy'),
  forgetCloudCopy: request<(id: string) => void>('media:forget-cloud-copy'),
  /**
   * When this fails, an answer with an `uploadId` means that the same upload may be published again. Without one,
   * nothing was published.
   */
  publishStagedClip: request<
    (
      uploadId: string,
      caption: string,
      title?: string | null,
      posterSeconds?: number,
      game?: PostGame | null,
      requestKey?: string,
    ) => UploadResult
  >('media:publish-staged-clip', 'uploadId', 'caption', 'title', 'posterSeconds', 'game', 'requestKey'),
  abandonStagedClip: request<(clipId: string, uploadId?: string | null) => void>(
    'media:abandon-staged-clip',
    'clipId',
    'uploadId',
  ),
  onUploadProgress: event<UploadProgress>('media:upload-progress'),
  onLibraryChanged: event('media:library-changed'),
  getGameIcons: request<() => GameIcon[]>('media:get-game-icons'),
  onGameIconsChanged: event('media:game-icons-changed'),
}
