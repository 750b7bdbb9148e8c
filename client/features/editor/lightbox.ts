import type { ClipExportTarget, ClipsExportRequest } from '../../../shared/bridge/exports.ts'
import type { LibraryClip } from '../../../shared/records/library.ts'
import type { GameArt } from '../../domain/games/art/game-art.ts'
import type { LibraryItem } from '../../domain/captures/items.ts'
import type { ShareResult } from '../../domain/cloud/sharing/clip-share-api.ts'
import type { TwitchStatus } from '../../domain/integrations/integrations-api.ts'
import type { IndexedSection } from './vod/cut-sections.ts'

/** The edits of a clip's file that take a while. */
export type FileEdit = 'mute' | 'mic' | 'revert' | 'camera-remove' | 'camera-add' | 'trim' | 'sections'

export interface Progress {
  done: number
  total: number
}

/** What the player's cloud library knows of an item. */
export interface LibraryEntry {
  pinned: boolean
  /** A change of the pin is under way. */
  pinning: boolean
  shareable: boolean
  postable: boolean
  reportable: boolean
}

/** The viewer changes no file itself: its page does, and hands the outcome back in here. */
export interface LightboxProps {
  item: LibraryItem
  /** What Previous and Next go through. When `item` is no longer among them, the viewer closes. */
  items?: readonly LibraryItem[] | undefined
  /** The game's art. */
  cover?: GameArt | undefined
  /** An edit of this item's file runs. */
  busy?: boolean
  busyAction?: FileEdit | undefined
  busyProgress?: Progress | undefined
  /** The page asks the player something. */
  asking?: boolean
  /** Some edit runs, so no other may start. */
  trimLocked?: boolean
  /** The service can trim the item. */
  cloudTrimmable?: boolean
  /** The item lies in the cloud only, and the page can bring its file here to edit it. */
  pullable?: boolean
  cloudClipId?: string | null | undefined
  savingToCloud?: boolean
  removingFromCloud?: boolean
  downloading?: boolean
  copying?: boolean
  libraryEntry?: LibraryEntry | undefined
  /** Puts the item into the cloud when it is shared; answers its id there, or null after telling why not. */
  ensureCloud?: ((item: LibraryItem) => Promise<string | null | undefined>) | undefined
  exportProgress?: Progress | undefined
  /** How the player's Twitch account is linked; missing where streams are not followed. */
  twitch?: TwitchStatus | undefined
}

export interface TrimRequest {
  item: LibraryClip
  startSec: number
  endSec: number
}

/** Some of a stream recording's sections; each becomes a clip of its own unless they are joined. */
export interface SectionsRequest {
  item: LibraryClip
  sections: readonly IndexedSection[]
}

export type ExportTarget = ClipExportTarget

export interface ExportRequest extends ClipsExportRequest {
  /** False writes the file alone, without opening the program. */
  launch?: false
}

/**
 * What the viewer asks of its page. It offers only what the page listens to: without `@upload`, for one, there is no
 * Post button.
 */
export interface LightboxEvents {
  close: []
  navigate: [item: LibraryItem]

  trim: [request: TrimRequest]
  revert: [clip: LibraryClip]
  mute: [clip: LibraryClip]
  'mic-volume': [clip: LibraryClip]
  'toggle-camera': [clip: LibraryClip]
  /** A marker for a clip whose file has to be fetched from the cloud first. */
  'mark-pulled': [clip: LibraryClip, atSec: number]
  /** A marker for another program's clip: it goes to a copy of it. */
  'mark-copy': [clip: LibraryClip, atSec: number]
  captions: [clip: LibraryClip]
  style: [clip: LibraryClip]

  /** A clip out of a stream recording. */
  'make-clip': [request: TrimRequest]
  'save-sections': [request: SectionsRequest & { joined: boolean }]
  'style-sections': [request: SectionsRequest]
  /** Whoever listens searches the recording's sound for laughter and talk, and first asks where to do so. */
  'find-social': [clip: LibraryClip]
  'twitch-connect': []
  'twitch-reconnect': []

  rename: [item: LibraryItem, title: string]
  'set-game': [item: LibraryItem, game: string]
  'cover-error': [item: LibraryItem, url: string]

  upload: [item: LibraryItem]
  'toggle-pin': [item: LibraryItem]
  shared: [result: ShareResult]
  'save-to-cloud': [item: LibraryItem]
  'remove-from-cloud': [item: LibraryItem]
  download: [clip: LibraryClip]
  'make-copy': [clip: LibraryClip]
  'export-handoff': [clip: LibraryClip, request: ExportRequest]
  /** Each moment of a stream recording becomes a clip, ready in the editing program. */
  'export-clips': [clip: LibraryClip, request: ExportRequest]
  'export-session': [clip: LibraryClip]
  reveal: [item: LibraryItem]
  report: [item: LibraryItem]
  remove: [clip: LibraryClip]
  delete: [item: LibraryItem]
}

/** What a page can do with the viewer besides, through a template ref. */
export interface LightboxApi {
  /** Lets go of the file, before it is rewritten. */
  releaseVideo(): void
  /** Plays the file again, from where it was. */
  reloadVideo(): void
  /** As if the player had pressed Post. */
  requestUpload(): void
}
