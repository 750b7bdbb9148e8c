import type { ServerMoment, StreamSessionMoments } from '../../../shared/service/streams.ts'

/** A recorded stream, with its moments that are worth a clip. */
export interface StreamSession {
  sessionId: string
  ownerId: string
  /** The id that the streamer's computer has given to it. */
  clientSessionId: string
  startedAt: string
  /** Undefined while the stream is running. */
  endedAt?: string | undefined
  durationSec?: number | undefined
  status: 'RECORDING' | 'PROCESSING' | 'READY' | 'FAILED'
  gameNames: readonly string[]
  platform?: string | undefined
  markerSyncStatus: StreamSessionMoments['markerSyncStatus']
  moments: readonly StreamMoment[]
}

export interface StreamMoment extends ServerMoment {
  payload?: string | undefined
}
