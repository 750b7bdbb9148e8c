import type { ServerMoment, StreamSessionMoments } from '../../../shared/service/streams.ts'

/** A broadcast and the moments in it that are worth a clip. */
export interface StreamSession {
  sessionId: string
  ownerId: string
  /** The streamer's own machine names it so. */
  clientSessionId: string
  startedAt: string
  /** Missing while it is live. */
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
