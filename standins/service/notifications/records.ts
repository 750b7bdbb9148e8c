import type { ContentKind } from '../moderation/content-reports.ts'
import type { NoticeName } from '../texts/notice-texts.ts'

/** Something that a player made, of which others hear. */
export interface Quoted {
  type: ContentKind
  id: string
}

export interface Notification {
  id: string
  userId: string
  type: string
  /** What it says, in the player's language of the moment. Without it, title and body are all there is. */
  notice?: NoticeName | undefined
  values?: Readonly<Record<string, string>> | undefined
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
