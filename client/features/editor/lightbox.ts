import type { ClipExportTarget, ClipsExportRequest } from '../../../shared/bridge/exports.ts'
import type { LibraryClip } from '../../../shared/records/library.ts'
import type { GameArt } from '../../domain/games/art/game-art.ts'
import type { LibraryItem } from '../../domain/captures/items.ts'
import type { ShareResult } from '../../domain/cloud/sharing/clip-share-api.ts'
import type { TwitchStatus } from '../../domain/integrations/integrations-api.ts'
import type { IndexedSection } from './vod/cut-sections.ts'

/** Edits of a clip's file that take some time. */
export type FileEdit = 'mute' | 'mic' | 'revert' | 'camera-remove' | 'camera-add' | 'trim' | 'sections'

export interface Progress {
  done: number
  total: number
}

/** What the player's cloud library knows about an item. */
export interface LibraryEntry {
  pinned: boolean
  /** The pin is being changed. */
  pinning: boolean
  shareable: boolean
  postable: boolean
  reportable: boolean
}

/** The viewer doesn't change files itself. Its page does, and passes the results through these inputs. */
export interface LightboxProps {
  item: LibraryItem
  /** The items for Previous and Next. The viewer closes when `item` is no longer among them. */
  items?: readonly LibraryItem[] | undefined
  /** Pictures of the game. */
  cover?: GameArt | undefined
  /** This item's file is being edited. */
  busy?: boolean
  busyAction?: FileEdit | undefined
  busyProgress?: Progress | undefined
  /** The page is asking the player something. */
  asking?: boolean
  /** An edit of any file is running, so no other may start. */
  trimLocked?: boolean
  /** The service can trim the item. */
  cloudTrimmable?: boolean
  /** The item is only in the cloud, but the page can download it for an edit. */
  pullable?: boolean
  cloudClipId?: string | null | undefined
  savingToCloud?: boolean
  removingFromCloud?: boolean
  downloading?: boolean
  copying?: boolean
  libraryEntry?: LibraryEntry | undefined
  /** Uploads the item before it is shared. Returns its cloud id, or null after telling the player why it failed. */
  ensureCloud?: ((item: LibraryItem) => Promise<string | null | undefined>) | undefined
  exportProgress?: Progress | undefined
  /** The state of the player's Twitch link. Undefined where streams aren't supported. */
  twitch?: TwitchStatus | undefined
}

export interface TrimRequest {
  item: LibraryClip
  startSec: number
  endSec: number
}

/** Parts of a stream recording. Each becomes its own clip, unless they are joined. */
export interface SectionsRequest {
  item: LibraryClip
  sections: readonly IndexedSection[]
}

export type ExportTarget = ClipExportTarget

export interface ExportRequest extends ClipsExportRequest {
  /** False only writes the file, without starting the editor. */
  launch?: false
}

/**
 * What the viewer asks its page to do. It only offers actions that the page handles: without `@upload`, for example,
 * there is no Post button.
 */
export interface LightboxEvents {
  close: []
  navigate: [item: LibraryItem]

  trim: [request: TrimRequest]
  revert: [clip: LibraryClip]
  mute: [clip: LibraryClip]
  'mic-volume': [clip: LibraryClip]
  'toggle-camera': [clip: LibraryClip]
  /** Adds a marker to a clip that must be downloaded from the cloud first. */
  'mark-pulled': [clip: LibraryClip, atSec: number]
  /** Adds a marker to a copy of another program's clip. */
  'mark-copy': [clip: LibraryClip, atSec: number]
  captions: [clip: LibraryClip]
  style: [clip: LibraryClip]

  /** Makes a clip from a section of a stream recording. */
  'make-clip': [request: TrimRequest]
  'save-sections': [request: SectionsRequest & { joined: boolean }]
  'style-sections': [request: SectionsRequest]
  /** Searches the recording's sound for laughter and talk. The page first asks where to do that. */
  'find-social': [clip: LibraryClip]
  'twitch-connect': []
  'twitch-reconnect': []

  rename: [item: LibraryItem, title: string]
  'set-game': [item: LibraryItem, game: string]
  'cover-error': [item: LibraryItem, url: string]
  /** The clip can't be played. The address of one in the cloud may have expired. Told once a minute at most. */
  'play-error': [item: LibraryItem]

  upload: [item: LibraryItem]
  'toggle-pin': [item: LibraryItem]
  shared: [result: ShareResult]
  'save-to-cloud': [item: LibraryItem]
  'remove-from-cloud': [item: LibraryItem]
  download: [clip: LibraryClip]
  'make-copy': [clip: LibraryClip]
  'export-handoff': [clip: LibraryClip, request: ExportRequest]
  /** Exports each moment of a stream recording as a clip, and opens them in the video editor. */
  'export-clips': [clip: LibraryClip, request: ExportRequest]
  'export-session': [clip: LibraryClip]
  reveal: [item: LibraryItem]
  report: [item: LibraryItem]
  remove: [clip: LibraryClip]
  delete: [item: LibraryItem]
}

/** What a page can do with the viewer through a template ref. */
export interface LightboxApi {
  /** Closes the file, so that it can be rewritten. */
  releaseVideo(): void
  /** Opens the file again at the same position. */
  reloadVideo(): void
  /** Does the same as the Post button. */
  requestUpload(): void
}
