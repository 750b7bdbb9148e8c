import type { LibraryClip } from '../../shared/records/library.ts'
import type { Turns } from '../../shared/turns.ts'
import type { CameraTracks } from '../files/camera-tracks.ts'
import type { MediaFolders } from '../files/media-folders.ts'
import type { CloudLedger } from './cloud/cloud-ledger.ts'
import type { ClipCache } from './list/clip-cache.ts'
import type { ClipIndex } from './list/clip-index.ts'
import type { DeletedClips } from './list/deleted-clips.ts'
import type { ClipManifests } from './manifests/manifest-store.ts'
import type { PathAccess } from './path-access.ts'
import type { EditLocks } from './rewrites/edit-locks.ts'

/** What the parts of the clip library share. Each part names what it uses of it; nothing outside the library has it. */
export interface LibraryCore extends LocalCore {
  readonly cloud: CloudCopies
}

/** All of it that is on this machine. The cloud's side is made with this. */
export interface LocalCore {
  readonly folders: MediaFolders
  /** For files that live only as long as one operation. */
  readonly tempFolder: string
  readonly settings: LibrarySettings
  readonly clips: ClipCache
  readonly deleted: DeletedClips
  readonly index: ClipIndex
  readonly manifests: ClipManifests
  readonly ledger: CloudLedger
  readonly cameraTracks: CameraTracks
  readonly locks: EditLocks
  /**
   * One queue for each clip, by its path. Whoever changes a clip's facts or replaces its file waits for its turn there.
   */
  readonly turns: Turns
  readonly access: PathAccess
  readonly games: GameNames
  /** Nothing while nobody is signed in. */
  accountKey(): string | undefined
  /** Nothing when this machine has no media tool. */
  ffmpegPath(): string | undefined
  /** Whether the media tool is new enough to read films from others. */
  isToolSafe(): boolean
  now(): number
  /** Tells the client that the list has changed. */
  changed(): void
  /** In seconds; 0 when it cannot be told. */
  durationOf(clip: LibraryClip): Promise<number>
  /** To be called after every file written into the clips folder: lists it and tells the client. */
  written(): Promise<void>
}

/** The library's part of the settings. */
export interface LibrarySettings {
  read(): LibraryChoices
  update(change: (now: LibraryChoices) => Partial<LibraryChoices>): Promise<void>
}

export interface LibraryChoices {
  /** Whether the folders of other programs may be read; missing until the player was asked. */
  clipsConsent?: 'enabled' | 'declined' | undefined
  clipSourceFolders?: string[] | undefined
  discordClipFolders?: string[] | undefined
  hiddenClipIds?: string[] | undefined
  mutedClipIds?: string[] | undefined
  importedClipTitles?: Record<string, string> | undefined
  screenshotsFolder?: string | undefined
  recordedGame?: { name: string; sinceMs: number } | undefined
}

/** Knows which game an executable, a window or a name stands for. */
export interface GameNames {
  /** The game that the player has named for an executable. */
  chosenFor(program: string): string | undefined
  /** "Desktop" for windows that are no game. */
  nameOfWindow(window: { processName: string; title: string; isGame: boolean }): string
  /** The name under which the service's catalogue has the game; the same name when it has none. */
  canonicalName(name: string): Promise<string>
  /** False for launchers and the like, which start many games. */
  remember(program: string, game: string): Promise<boolean> | boolean
}

/** What the library tells whoever keeps the clips' copies in the cloud. None of these waits for the service. */
export interface CloudCopies {
  /** The clip's file has changed: a running transfer ends, and the copy is owed anew. */
  rewritten(clip: Pick<LibraryClip, 'id' | 'filePath'>): Promise<void>
  isSending(clipId: string): boolean
  /** The clip was sent automatically, and the player hasn't used the copy yet. */
  isImported(clipId: string): boolean
  /** The clip is about to be deleted. */
  cancelTransfer(clipId: string): void
  /** Sends the owed copies again. */
  replaceStale(): void
  setTitle(cloudClipId: string, title: string): void
  setGame(cloudClipId: string, game: string): void
  syncManifest(clip: LibraryClip): void
  /** Looks for copies that are in the cloud already, and links them. */
  heal(): void
}

/** Sorts clips and screenshots. */
export const newestFirst = (a: { capturedAt: string }, b: { capturedAt: string }) =>
  a.capturedAt < b.capturedAt ? 1 : a.capturedAt > b.capturedAt ? -1 : 0

export const OWN_SOURCE = 'kestova'
export const UNTITLED = 'Untitled'

/** Says of a capture that another player made it. `owner` was signed in then; what has none is everybody's. */
export const ofOtherPlayer = (owner: string | undefined, account: string | undefined) =>
  owner !== undefined && owner !== account ? (true as const) : undefined

/** Only clips of the player's own library are ever rewritten. */
export const isOwn = ({ sourceId }: LibraryClip) => sourceId === OWN_SOURCE
