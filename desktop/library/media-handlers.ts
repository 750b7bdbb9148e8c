/*
 * Connects the page's calls to the clip library and the system. The types of the arguments are not
 * enforced when the page calls, so most handlers first convert them with the helpers of
 * page-values and then pass them on; what a value means is left to the library. Results and errors
 * go back as the library gives them, except where a handler below says otherwise.
 */
import type { Handlers } from '../../shared/bridge/define.ts'
import type { GameIcon, media } from '../../shared/bridge/media.ts'
import type { TrimSection } from '../../shared/records/library.ts'
import type { ClipLibrary } from './clip-library.ts'
import { number, optionalText, text } from './page-values.ts'

type MediaHandlers = Handlers<typeof media>

export interface MediaHandlersOptions {
  library: ClipLibrary
  gameIcons: () => Promise<GameIcon[]> | GameIcon[]
  system: { reveal(path: string): Promise<unknown>; openFolder(path: string): Promise<unknown> }
  makeFolder: (path: string) => Promise<unknown>
  /** The hotkey that takes a screenshot, as players read it. */
  captureHotkeyName: () => string
}

const MAX_SECTIONS = 1000

/**
 * Anything but an array counts as no sections, and entries after the first 1000 are ignored.
 * Number() converts, unlike number(): "5" becomes 5 here. A null entry, or one without times,
 * gives NaN for both.
 */
const sections = (value: unknown): TrimSection[] =>
  (Array.isArray(value) ? value : []).slice(0, MAX_SECTIONS).map((section: Partial<TrimSection> | null) => ({
    startSec: Number(section?.startSec),
    endSec: Number(section?.endSec),
  }))

export function createMediaHandlers(options: MediaHandlersOptions): MediaHandlers {
  const { library, system } = options

  // The transfers come first, so a handler below would replace one of the same name. Their
  // arguments aren't converted here.
  return {
    ...library.transfers,
    getGameIcons: () => options.gameIcons(),
    getScreenshots: () => library.getScreenshots(),
    getClips: () => library.getClips(),
    getPendingClips: () => library.getPendingClips(),
    getConsent: () => library.getConsent(),
    // Only a real true gives consent; "true" or 1 counts as false.
    setConsent: (enabled) => library.setConsent(enabled === true),
    scan: () => library.scan(),
    deleteScreenshot: (id) => library.deleteScreenshot(text(id)),
    setScreenshotTitle: (id, title) => library.setScreenshotTitle(text(id), text(title)),
    setScreenshotGame: (id, name) => library.setScreenshotGame(text(id), text(name)),
    setClipTitle: (id, title) => library.setClipTitle(text(id), text(title)),
    setClipGame: (id, name) => library.setClipGame(text(id), text(name)),
    deleteClip: (id) => library.deleteClip(text(id)),
    setClipMuted: (id, muted) => library.setClipMuted(text(id), muted === true),
    // A missing or non-numeric time becomes NaN and not 0, so it can't pass for the start of the
    // clip.
    trimClip: (id, startSec, endSec) => library.trimClip(text(id), number(startSec), number(endSec)),
    trimClipSections: (id, wanted) => library.trimClipSections(text(id), sections(wanted)),
    revertClip: (id) => library.revertClip(text(id)),
    removeClipCamera: (id) => library.removeClipCamera(text(id)),
    // The gain goes on unconverted, as do the markers of setUserMarkers.
    setClipMicGain: (id, gain) => library.setClipMicGain(text(id), gain),
    adoptClipForCaptions: (id) => library.adoptClipForCaptions(text(id)),
    copyReceivedClip: (id) => library.copyReceivedClip(text(id)),
    setUserMarkers: (id, markers) => library.setUserMarkers(text(id), markers),
    getTrimFilmstrip: (id) => library.getTrimFilmstrip(text(id)),
    getFilmstripWindow: (id, startSec, endSec, frames) =>
      library.getFilmstripWindow(text(id), number(startSec), number(endSec), number(frames)),
    hideClip: (id) => library.hideClip(text(id)),
    // The same converted string is checked and then shown. A path that is refused ends the call
    // quietly, so the page isn't told.
    async reveal(path) {
      if (await library.mayShow(text(path))) await system.reveal(text(path))
    },
    // The folder is read once, so that the one that is made is also the one that is opened. It is
    // made first because it may not exist yet.
    async openCaptureFolder() {
      const folder = library.screenshotsFolder()
      await options.makeFolder(folder).catch(() => {}) // opening it tells the player more than a log line
      await system.openFolder(folder)
    },
    // A missing kind stays undefined, where text() would make it an empty string.
    locateClipsFolder: (kind) => library.locateClipsFolder(optionalText(kind)),
    getClipFolders: (kind) => library.getClipFolders(optionalText(kind)),
    removeClipFolder: (folder, kind) => library.removeClipFolder(text(folder), optionalText(kind)),
    // Both values are read at each call, so the page sees a changed folder or hotkey.
    getCaptureConfig: () => ({ folder: library.screenshotsFolder(), hotkeyName: options.captureHotkeyName() }),
  }
}
