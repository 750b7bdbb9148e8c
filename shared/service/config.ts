export type AppConfigKey = 'PROMO_MESSAGE' | 'GAME_JAM_ACTIVE' | 'FRONTEND_VERSION' | 'DESKTOP_MIN_VERSION'

export interface AppConfigEntry {
  readonly key?: string
  readonly value?: string | null
}

/** What is new in a release. */
export interface UpdateNote {
  readonly version: string
  readonly title: string
  /** Markdown. */
  readonly body: string
}

export type EngagedEntity = 'POST' | 'GAME' | 'PLAYLIST' | 'ARTICLE'

/** What somebody did with a piece of content, and for how long. */
export interface EngagementEvent {
  readonly entityId: string
  readonly entityType: EngagedEntity
  readonly eventType: 'IMPRESSION' | 'CLICK' | 'VOTE' | 'DETAIL_VIEW' | 'DETAIL_DWELL_MS' | 'WATCH_MS'
  /** The same for as long as a tab lives. */
  readonly sessionId: string
  readonly valueMs?: number
}

export interface ConfigCalls {
  'POST /api/analytics/events/batch': { body: { readonly events: readonly EngagementEvent[] } }
  'GET /api/config/features': { answer: Readonly<Record<string, unknown>> }
  'GET /api/config/:key': { answer: AppConfigEntry }
  /** Nothing while there is no note to show. */
  'GET /api/update-log/current': { answer: UpdateNote | undefined }
}
