import type { MomentCategory, MomentContext } from '../moments.ts'

/** The recording of a stream: its files laid end to end, and what happened on the way. */
export interface VodRecord {
  id: string
  sessionClientId: string
  serverSessionId?: string
  state: 'recording' | 'processing' | 'ready' | 'failed'
  title?: string
  /** Epoch milliseconds. */
  streamStartedMs: number | null
  /** The connection to the streaming program was lost on the way. */
  interrupted: boolean
  segments: VodSegment[]
  moments: VodMoment[]
  pins?: { id: string; offsetSec: number; label?: string }[]
  /** The player's own labels, by the id of a moment, pin or stream marker. */
  momentLabels?: Record<string, string>
  markerCount: number
  /** In the order in which they were played. */
  gameNames: string[]
  posterPath?: string
  /** From each offset on, that game is played. */
  games?: GameSpan[]
  /** From each offset on, the camera sits there; null for no camera. */
  facecam?: RegionSpan[]
  socialScan?: { state: 'queued' | 'scanning' | 'done' | 'failed' }
  socialMoments?: { id: string; offsetMs: number; durationMs: number; category: string }[]
  platform?: 'twitch'
  twitchVideoId?: string
}

export interface VodSegment {
  path: string
  /** Wall clock, epoch milliseconds. */
  t0Ms: number
  /** Null while it is being recorded. */
  endedMs: number | null
  sizeBytes: number
  durationSec?: number
}

export interface VodMoment {
  externalId: string
  atMs: number
  offsetMs: number
  category: MomentCategory
  source: string
  label?: string
  owGameId?: string
  context?: MomentContext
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
