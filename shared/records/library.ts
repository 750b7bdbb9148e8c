/** The records of the clip library that host and client share. */

/** What is still happening to a file that is being made. */
export type ProcessingStage = 'capturing' | 'facecam' | 'styling'

export interface UserMarker {
  timeSec: number
  label: string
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
  markers?: UserMarker[]
  captionCount?: number
  /** A camera track was recorded with it. */
  hasFacecam?: boolean
  /** The camera is burned in, and a take without it is kept. */
  facecamInClip?: boolean
  /** The microphone has a stream of its own. */
  hasIsolatedMic?: boolean
  micMixGain?: number
  vodCut?: Readonly<Record<string, unknown>>
  match?: Readonly<Record<string, unknown>>
  ugc?: Readonly<Record<string, unknown>>
  sessionId?: string
  hasOriginal?: boolean
  vod?: Readonly<Record<string, unknown>>
  muted: boolean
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
  kind: 'screenshot'
  filePath: string
  mediaUrl: string
  title: string
  game: string
  capturedAt: string
  width?: number
  height?: number
  fileSize: number
  cloudClipId?: string
}

export interface LibrarySummary {
  supported: boolean
  sources: { sourceId: string; sourceName: string; detected: boolean; clipCount: number; folders: string[] }[]
  totalClips: number
}

export interface ClipFolder {
  folder: string
  removable: boolean
}

export interface TrimSection {
  startSec: number
  endSec: number
}

/** The answer of everything that changes a clip's file. */
export type ClipEdit = { ok: true; clip?: LibraryClip } | { ok: false; message: string }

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

export interface UploadResult {
  ok: boolean
  /** The service's status; 0 for a local or network failure. */
  status: number
  message?: string
  phase?: string
  postId?: string
  uploadId?: string
  cloudClipId?: string
}

export interface CloudDownload {
  ok: boolean
  cloudClipId: string
  clipId?: string
  message?: string
}
