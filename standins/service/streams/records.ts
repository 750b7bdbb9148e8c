/** A past broadcast and the moments in it that are worth a clip. */
export interface StreamSession {
  sessionId: string
  ownerId: string
  markerSyncStatus: string
  moments: readonly StreamMoment[]
}

interface StreamMoment {
  externalId: string
  offsetMs: number
  source: string
  kind: string
  label: string | null
}
