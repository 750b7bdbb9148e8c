import type { ContentKind } from '../moderation/content-reports.ts'

/** Something that a player made, of which others hear. */
export interface Quoted {
  type: ContentKind
  id: string
}

export interface Notification {
  id: string
  userId: string
  type: string
  title: string
  body: string
  metadata: Readonly<Record<string, unknown>>
  actorId?: string | undefined
  quoted?: Quoted | undefined
  readAt: string | null
  dismissedAt: string | null
  createdAt: string
  groupingKey: string | null
}

export interface NotificationPreference {
  userId: string
  type: string
  inAppEnabled: boolean
  emailEnabled: boolean
  pushEnabled: boolean
}

/** A phone that takes notifications while the application is closed. */
export interface Device {
  token: string
  userId: string
  platform: string
}
