import type { MomentContext } from '../moments.ts'

/** The recording of a stream: its files laid end to end, and what happened on the way. */
export interface VodRecord {
  /** "vod-" and the session's client id. */
  id: string
  /** The host's own id of the stream; a random one for a recording that came without a stream. */
  sessionClientId: string
  /** The service's id of the stream. */
  serverSessionId?: string
  state: 'recording' | 'processing' | 'ready' | 'failed'
  /** Why the last import failed. */
  error?: string
  /** Epoch milliseconds. */
  streamStartedMs: number | null
  /** Null while the stream is live. */
  streamEndedMs: number | null
  /** The connection to the streaming program was lost on the way. */
  interrupted: boolean
  /** In the order in which they were recorded. */
  segments: VodSegment[]
  /** In the order of their offsets. */
  moments: VodMoment[]
  pins?: VodPin[]
  /** The player's own labels, by the id of a moment, pin or stream marker. */
  momentLabels?: Record<string, string>
  /** The player's cuts; none keeps the recording whole. */
  cuts?: CutPlan
  markerCount: number
  markerSyncStatus?: MarkerSyncStatus
  twitchMarkers?: TwitchMarker[]
  /** In the order in which they were played. */
  gameNames: string[]
  /** From each offset on, that game is played. */
  games?: GameSpan[]
  /** From each offset on, the camera sits there; null for no camera. */
  facecam?: RegionSpan[]
  posterPath?: string
  /** ISO time. */
  createdAt: string
  /** ISO time at which the last import finished. */
  importedAt?: string
  /** The account that was signed in when the stream was recorded; only it gets the recording's moments. */
  accountKey?: string
  momentsUploaded: boolean
  socialScan?: SocialScan
  socialMoments?: SocialMoment[]
  socialUploaded?: boolean
  /** Its video came from there. */
  platform?: 'twitch'
  twitchVideoId?: string
  /** Seconds that Twitch silenced. */
  twitchMutedSec?: number
  twitchImport?: TwitchImport
  /** The player wants no import of this stream. */
  twitchImportDismissed?: boolean
}

export interface VodSegment {
  path: string
  /** Wall clock, epoch milliseconds. */
  t0Ms: number
  /** Null while it is being recorded. */
  endedMs: number | null
  container: 'mp4' | 'mkv' | 'other'
  /** 0 until it was measured. */
  sizeBytes: number
  durationSec?: number
  /** The file it was remuxed from, as long as that exists. */
  originalPath?: string
  /** When the recording that it is a part of took its last picture, if that was seen. */
  lastPictureMs?: number
  /** Stretches of its wall-clock time that are not in the file, in order. */
  pauses?: RecordingPause[]
}

/** Epoch milliseconds. */
export interface RecordingPause {
  fromMs: number
  untilMs: number
}

export interface VodMoment {
  externalId: string
  atMs: number
  offsetMs: number
  /** One of the moment categories, or what another program calls it. */
  category: string
  source: 'gep' | 'twitch-marker' | 'hotkey'
  label?: string
  owGameId?: string
  context?: MomentContext
}

export const MAX_VOD_PINS = 200
/** Of a moment or pin, in UTF-16 units. */
export const MAX_MOMENT_LABEL = 24

export interface VodPin {
  id: string
  offsetSec: number
  label?: string
}

export const MAX_CUT_POINTS = 500

/** The points split a recording into one piece more than there are points; each piece is kept or removed. */
export interface CutPlan {
  points: number[]
  removed: boolean[]
}

export const MARKER_SYNC_STATES = ['PENDING', 'SYNCED', 'NO_ARCHIVE', 'SCOPE_MISSING', 'NOT_LINKED', 'FAILED'] as const
export type MarkerSyncStatus = (typeof MARKER_SYNC_STATES)[number]

export interface TwitchMarker {
  id?: string
  offsetSec: number
  label?: string
}

/** The search for laughter, screams and talk in a recording's sound. */
export interface SocialScan {
  state: 'queued' | 'scanning' | 'done' | 'failed'
  /** 0 to 1. */
  progress?: number
  error?: string
  laughterChecked?: boolean
  /** The files that were scanned. */
  segments?: string[]
}

export const SOCIAL_CATEGORIES = ['laughter', 'scream', 'hype', 'chatter'] as const
export type SocialCategory = (typeof SOCIAL_CATEGORIES)[number]

export interface SocialMoment {
  id: string
  offsetMs: number
  durationMs: number
  category: SocialCategory
  /** 0 to 1. */
  score: number
}

export interface TwitchImport {
  state: 'waiting' | 'downloading' | 'failed'
  attempts: number
  /** 0 to 1. */
  progress?: number
  reason?: TwitchImportProblem
  outputPath?: string
}

export type TwitchImportProblem = 'not-linked' | 'no-archive' | 'gone' | 'forbidden' | 'failed'

/** A file in the streaming program's folder that belongs to no known stream. */
export interface FoundRecording {
  path: string
  sizeBytes: number
  /** Epoch milliseconds. */
  createdMs: number
  modifiedMs: number
}

/** Shares of the frame. */
export interface FrameRegion {
  x: number
  y: number
  w: number
  h: number
}

export interface GameSpan {
  offsetMs: number
  name: string
}

export interface RegionSpan {
  offsetMs: number
  region: FrameRegion | null
}
