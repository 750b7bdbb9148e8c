import type { MarkerSyncStatus } from '../../../shared/records/vod.ts'
import { api, authJsonConfig, path } from '../../core/service/http.ts'

/** A moment that the service noted during a live stream. */
export interface ServerMoment {
  externalId: string
  /** From the start of the stream. */
  offsetMs: number
  source: 'GEP' | 'TWITCH_MARKER' | 'HOTKEY' | 'SOCIAL'
  kind: string
  label: string | null
}

export interface StreamSessionMoments {
  moments: ServerMoment[]
  markerSyncStatus: MarkerSyncStatus
}

/** Both calls reject when the service doesn't answer them. */
export const streamSessionsApi = () => ({
  getStreamSessionMoments: (sessionId: string) =>
    api.get<StreamSessionMoments>(path`/api/stream-sessions/${sessionId}/moments`, authJsonConfig()),
  /** Asks for the markers that the streamer set on Twitch; an answer means that the moments are worth a new look. */
  requestMarkerSync: (sessionId: string) =>
    api.post(path`/api/stream-sessions/${sessionId}/markers/sync`, undefined, authJsonConfig()),
})
