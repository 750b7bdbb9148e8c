import type { ContentKind } from '../moderation/content-reports.ts'
import type { NoticeName } from '../texts/notice-texts.ts'

/** Something that a player has made, which a notification is about. */
export interface Quoted {
  type: ContentKind
  id: string
}

export interface Notification {
  id: string
  userId: string
  type: string
  /**
   * The text's name, so that it can be shown in the player's current language. Without it, the notification only has
   * title and body.
   */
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

/** A phone that gets notifications while the app is closed. */
export interface Device {
  token: string
  userId: string
  platform: string
}
