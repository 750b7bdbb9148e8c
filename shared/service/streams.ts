import type { MarkerSyncStatus } from '../records/vod.ts'

/** A moment that the service noted during a live stream. */
export interface ServerMoment {
  readonly externalId: string
  /** From the start of the stream. */
  readonly offsetMs: number
  readonly source: 'GEP' | 'TWITCH_MARKER' | 'HOTKEY' | 'SOCIAL'
  readonly kind: string
  readonly label: string | null
}

export interface StreamSessionMoments {
  readonly moments: readonly ServerMoment[]
  readonly markerSyncStatus: MarkerSyncStatus
}

/** A moment as the player's computer has found it. */
interface SentMoment<Source> extends Pick<ServerMoment, 'externalId' | 'offsetMs' | 'kind'> {
  readonly source: Source
  readonly occurredAt: string
  readonly label?: string | undefined
  /** JSON. */
  readonly payload?: string | undefined
}

export interface SessionUpdate {
  readonly endedAt?: string | undefined
  readonly durationSec?: number | undefined
  readonly status?: 'RECORDING' | 'PROCESSING' | 'READY' | 'FAILED' | undefined
  readonly gameNames?: readonly string[] | undefined
  readonly platform?: 'TWITCH' | undefined
}

export type GameMoment = SentMoment<Exclude<ServerMoment['source'], 'SOCIAL'>>
export type SocialMoment = SentMoment<'SOCIAL'>

/** Twitch's own recording of a stream. */
interface TwitchArchive {
  readonly status: 'FOUND' | 'PENDING' | 'LIVE' | 'NO_ARCHIVE' | 'NOT_LINKED'
  readonly videoId?: string | null
  readonly createdAt?: string | null
  readonly durationSec?: number | null
}

export interface StreamCalls {
  /** Answers the same session as often as it is asked for. */
  'POST /api/stream-sessions': {
    body: { clientSessionId: string; startedAt: string; obsVersion?: string }
    answer: { streamSessionId: string }
  }
  'PATCH /api/stream-sessions/:sessionId': { body: SessionUpdate }
  'POST /api/stream-sessions/:sessionId/moments': { body: { moments: readonly GameMoment[] } }
  /** Takes the place of all that were heard before. */
  'POST /api/stream-sessions/:sessionId/social-moments': { body: { moments: readonly SocialMoment[] } }
  'POST /api/stream-sessions/:sessionId/twitch-archive': { body: Record<string, never>; answer: TwitchArchive }
  'GET /api/stream-sessions/:sessionId/moments': { answer: StreamSessionMoments }
  /** Fetches the markers that the streamer set on Twitch. Once that is answered, the moments are worth a new look. */
  'POST /api/stream-sessions/:sessionId/markers/sync': object
  /** Where the sound of a recording goes that the service is to listen to. */
  'POST /api/social-scans/uploads': {
    body: { durationSeconds: number; bytes: number }
    answer: { uploadId: string; uploadUrl: string }
  }
  'POST /api/social-scans/:scanId/start': { body: Record<string, never> }
  'GET /api/social-scans/:scanId': {
    answer: {
      /** Anything but these two while it runs. */
      state: 'done' | 'failed' | (string & {})
      resultUrl?: string | null
      error?: string | null
    }
  }
  /** Whether the service can listen to a recording of that length now. */
  'GET /api/social-scans/quote': { query: { durationSeconds?: number }; answer: { available: boolean } }
}
