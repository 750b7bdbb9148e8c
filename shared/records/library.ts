/** The records of the clip library that host and client share. */
import type { MarkerCategory } from '../moments.ts'

/** What is still happening to a file that is being made. */
export type ProcessingStage = 'capturing' | 'facecam' | 'styling'

/** A marker that the player sets. */
export interface UserMarker {
  atSec: number
  label?: string
}

/** A marker on a clip's timeline; the player's own have the category "custom". */
export interface ClipMarker extends UserMarker {
  category: MarkerCategory
}

export interface ClipMatch {
  /** ISO time. */
  startedAt: string
  id?: string
  owGameId?: string
}

/** A game made by players inside another one. */
export interface ClipExperience {
  platform: 'ROBLOX'
  platformExperienceId: string
  ugcExperienceId?: string
  name?: string
  iconUrl?: string
}

/** What the list shows of a stream recording. */
export interface VodSummary {
  sessionClientId: string
  serverSessionId?: string
  state: 'recording' | 'processing' | 'ready' | 'failed'
  momentCount: number
  markerCount: number
  segmentCount: number
  platform?: 'twitch'
  twitchVideoId?: string
  interrupted: boolean
  /** Left out once the scan for social moments is done. */
  socialScan?: 'queued' | 'scanning' | 'failed'
  socialMomentCount?: number
  /** Its files in order, with the seconds of the recording that each one holds. */
  files: { mediaUrl: string; fromSec: number; untilSec: number }[]
}

export interface LibraryClip {
  id: string
  kind: 'clip'
  /** Of a stream recording: its first part. */
  filePath: string
  mediaUrl: string
  thumbnailUrl?: string
  game: string
  coverUrl?: string
  title: string
  /** ISO time. */
  capturedAt: string
  durationSec?: number
  width?: number
  height?: number
  fileSize: number
  sourceId: string
  sourceName: string
  tags?: string[]
  externalUrl?: string
  markers?: ClipMarker[]
  captionCount?: number
  /** A camera track was recorded with it. */
  hasFacecam?: boolean
  /** The camera is burned in, and a take without it is kept. */
  facecamInClip?: boolean
  /** The microphone has a stream of its own. */
  hasIsolatedMic?: boolean
  micMixGain?: number
  /** Cut from a stream recording, so the player's voice is part of its sound. */
  vodCut?: boolean
  match?: ClipMatch
  ugc?: ClipExperience
  sessionId?: string
  /** The file as it was before its first edit is kept. */
  hasOriginal?: boolean
  vod?: VodSummary
  muted: boolean
  /** Made while another player was signed in, so nothing happens to it by itself. */
  ofOtherPlayer?: true
  /** The player wants to see it no more: it is known, but never listed. */
  hidden?: true
  /** ISO time at which a styled or captioned version was made. */
  renderedAt?: string
  cloudClipId?: string
  processing?: ProcessingStage
  /** The copy on the service is older than the file. */
  cloudStale?: true
  cloudLinkedAt?: number
}

export interface PendingClip {
  id: string
  stage: ProcessingStage
  startedAtMs: number
  /** Set once the file is listed as a clip. */
  clipId?: string
  sourceClipId?: string
}

export interface ScreenshotRecord {
  id: string
  kind: 'snip'
  filePath: string
  mediaUrl: string
  game: string
  title?: string
  /** ISO time. */
  capturedAt: string
  /** 0 when the picture cannot be read. */
  width: number
  height: number
  fileSize: number
  processName?: string
  windowTitle?: string
  /** As for clips. */
  ofOtherPlayer?: true
  cloudClipId?: string
}

export interface LibrarySummary {
  supported: boolean
  sources: { sourceId: string; sourceName: string; detected: boolean; clipCount: number; folders: string[] }[]
  totalClips: number
}

/** As many can be joined to one clip. */
export const MAX_JOINED_SECTIONS = 100

export interface TrimSection {
  startSec: number
  endSec: number
}

/** The answer of everything that changes a clip's file, with the id of the clip that holds the result. */
export type ClipEdit = { ok: true; clipId: string } | EditRefusal

export interface EditRefusal {
  ok: false
  message: EditProblem
}

/** Why an edit has changed nothing. The page explains those that players can understand. */
export type EditProblem =
  | 'audio removed'
  | 'clip not found'
  | 'copy failed'
  | 'copy not indexed'
  | 'could not put the burned clip in place'
  | 'could not replace original'
  | 'could not replace the captioned version'
  | 'could not restore the original'
  | 'could not save the trimmed copy'
  | 'disk full'
  | 'edit not finished'
  | 'ffmpeg unavailable'
  | 'file unavailable'
  | 'invalid gain'
  | 'invalid sections'
  | 'invalid trim range'
  | 'markers not saved'
  | 'mute could not strip the clip audio'
  | 'no camera to remove'
  | 'no isolated mic'
  | 'no original saved'
  | 'remix failed'
  | 'render failed'
  | 'staging unavailable'
  | 'the clip changed during the burn'
  | 'the clip was edited since its capture'
  | 'trim already in progress'
  | 'trim did not shorten the clip'
  | 'trim failed'
  | 'unmute could not restore the clip audio'

/** Clips of other programs are never rewritten: their trim is a new clip, listed under `clipId` once it was found. */
export type ClipTrim = ClipEdit | { ok: true; savedCopy: true; clipId?: string }

export type ClipCopy = { ok: true; clipId: string; copied: boolean } | EditRefusal

/** The game that a post names; null posts without one. */
export interface PostGame {
  gameName?: string
  externalGameId?: string
}

export interface UploadProgress {
  /** The clip's or screenshot's id, or the key of a picked file. */
  clipId: string
  sent: number
  total: number
}

/** Messages of the host that the page compares. */
export const ALREADY_SENDING = 'staging already in progress'
export const FILE_NOT_FOUND = 'file not found'

export interface UploadResult {
  ok: boolean
  /** The service's status; 0 for a local or network failure. */
  status: number
  /** The host's words, or the service's own. */
  message?: string
  phase?: string
  postId?: string
  uploadId?: string
  /** ISO time until which a staged upload can be published. */
  expiresAt?: string
  cloudClipId?: string
  /** When that copy was made of the file here, in epoch milliseconds; another one shows something else. */
  cloudLinkedAt?: number
  /** The service had the very same file: nothing was sent. */
  alreadyInLibrary?: true
}

export type CloudDownload =
  | { cloudClipId: string; ok: true; path: string }
  | { cloudClipId: string; ok: false; reason: 'fetch-failed' | 'write-failed' | 'already-held' }
