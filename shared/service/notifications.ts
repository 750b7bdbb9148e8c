import type { NotificationChannel } from '../notification-channels.ts'
import type { Person } from './people.ts'

export interface AppNotification {
  readonly id: string
  readonly type: string
  readonly title: string
  readonly body: string
  readonly metadata: Readonly<Record<string, unknown>>
  readonly actor: Person | null
  /** Also set by the client, as soon as the player has seen it. */
  readAt: string | null
  readonly dismissedAt: string | null
  readonly createdAt: string
  readonly groupingKey: string | null
}

/** Older ones follow after the cursor. */
export interface NotificationPage {
  readonly items: readonly AppNotification[]
  readonly nextCursor: string | null
  readonly hasMore: boolean
  readonly unreadCount: number
}

type Choices = Readonly<Record<`${NotificationChannel}Enabled`, boolean>>
/** A cell that is forbidden can't be changed. */
type Forbidden = Readonly<Partial<Record<`${NotificationChannel}CellForbidden`, boolean>>>

export type NotificationPreferenceRow = { readonly type: string } & Choices & Forbidden
export type NotificationPreferenceUpdate = { readonly type: string } & Choices

export interface NotificationPreferences {
  readonly rows: readonly NotificationPreferenceRow[]
}

export interface FeedQuery {
  readonly cursor?: string | undefined
  readonly limit?: number | undefined
  readonly filter?: string | undefined
}

/** A phone that takes notifications while the application is closed. */
export interface PushDevice {
  readonly token: string
  readonly platform: 'IOS' | 'ANDROID'
}

export interface NotificationCalls {
  /** A stream that stays open, of one event a frame. */
  'GET /api/notifications/events': object
  'GET /api/notifications': { query: FeedQuery; answer: NotificationPage }
  'GET /api/notifications/unread-count': { answer: { readonly count?: number } }
  'PATCH /api/notifications/:id/read': object
  'PATCH /api/notifications/read-all': object
  'DELETE /api/notifications/:id': object
  'DELETE /api/notifications': object
  'GET /api/notifications/preferences': { answer: NotificationPreferences }
  'PATCH /api/notifications/preferences': {
    body: { readonly updates: readonly NotificationPreferenceUpdate[] }
    answer: NotificationPreferences
  }
  'POST /api/notifications/devices': { body: PushDevice }
  'POST /api/notifications/devices/unregister': { body: Pick<PushDevice, 'token'> }
}
